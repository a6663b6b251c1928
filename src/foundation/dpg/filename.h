// Composing, splitting and correcting file names. The functions work on text alone, except those
// that search for an unused name.
//
// The caller frees returned texts. Null arguments count as empty texts.
#pragma once

#include <cstdint>

// Returns the absolute name, with single forward slashes and without "." and "..". A colon is an
// ordinary character, except after a drive letter at the start.
char* dpgFileNameCorrect(const char* path);

char* dpgFileNameBuild(const char* directory, const char* name, const char* extension);

// Returns DIRECTORY/SUBDIRECTORY/FURTHER/NAME.EXTENSION, where FURTHER is a folder within the
// subfolder, `furtherDirectory`.
char* dpgFileNameCreateInSubDir(const char* directory, const char* subDirectory,
                                const char* furtherDirectory, const char* name,
                                const char* extension);
// The functions below return DIRECTORY/FOLDER/FURTHER/NAME.EXTENSION. FOLDER is "olfiles",
// "qavconnect" or "texture"; it is left out when `inSubDirectory` is false. FURTHER is a folder
// within it, `furtherDirectory`.
char* dpgFileNameCreateInOlfiles(const char* directory, bool inSubDirectory,
                                 const char* furtherDirectory, const char* name,
                                 const char* extension);
char* dpgFileNameCreateInQavconnect(const char* directory, bool inSubDirectory,
                                    const char* furtherDirectory, const char* name,
                                    const char* extension);
char* dpgFileNameCreateInTexture(const char* directory, bool inSubDirectory,
                                 const char* furtherDirectory, const char* name,
                                 const char* extension);

enum dpgVdiNameFlag : uint32_t { DPG_VDI_LIBRARY = 0x4 };
// Returns DIRECTORY/vdifiles/NAME.vdi or, with DPG_VDI_LIBRARY in `flags`,
// DIRECTORY/vdifiles/FURTHER/NAME.vdl, where FURTHER is `furtherDirectory`. The folder "vdifiles"
// is left out when `inSubDirectory` is false.
char* dpgFileNameCreateInVdifiles(const char* directory, bool inSubDirectory,
                                  const char* furtherDirectory, const char* name, uint32_t flags);

// Returns NAME_NUMBER, or NAME when the number is negative. With `isShort`, the name is cut so that
// the result has at most 8 characters. Returns null after reporting an error when the number alone
// is too long for that.
char* dpgFileNameCreateBase(const char* name, int number, bool isShort);

// The functions below insert the numbers 0 to 999 into a name. They return the first name that no
// file has, or null after reporting an error.
char* dpgFileNameCreateTemp(const char* path);  // the number replaces the extension
char* dpgFileNameCreateTempInTempDir(const char* name);
char* dpgFileNameCreateTempFileInDirEx(const char* directory, const char* prefix,
                                       const char* extension);
char* dpgFileNameCreateTempFileInTempDir(const char* prefix, const char* extension);

const char* dpgFileNameSkipPath(const char* path);  // returns the part after the last separator

const char* dpgFileNameVersion(const char* path);  // ".12" of "plate.prt.12", or null

// Splits a name: "a/name.prt.3" gives "a/", "name.prt" and "3". Pass null for parts
// that you don't need.
void dpgFileNameSplit(const char* path, char** directory, char** base, char** extension);

void dpgFileNameToSlashes(char* path);
void dpgFileNameToBackslashes(char* path);

// Writes the name into `buffer`, with characters such as '&' replaced by their XML escapes (&amp;).
// `buffer` must have six times the size of `name`.
void dpgFileNameEscapeXml(const char* name, char* buffer);

// Returns a source name: BASE:RpExt:EXTENSION:WkSp:WORKSPACE:Part:PART:Form:FORM, which tells from
// which model a component comes. PART is a variant in the file BASE, and FORM a representation of
// the model that leaves out details. Null parts are left out together with their tags. Returns null
// when all parts are empty.
char* dpgSourceNameCreate(const char* base, const char* extension, const char* workspace,
                          const char* part, const char* form);
// Splits a source name: BASE:RpExt:EXTENSION:WkSp:WORKSPACE:Part:PART:Form:FORM. Missing parts
// become null. Pass null for parts that you don't need.
void dpgSourceNameParse(const char* name, char** base, char** extension, char** workspace,
                        char** part, char** form);

// Returns a repository name, which names a model in a database:
// BASE:RepDB:DATABASE:RepPrj:PROJECT:RepVer:VERSION:RepDsc:DESCRIPTION.
char* dpgRepositoryNameCreate(const char* base, const char* database, const char* project,
                              const char* version, const char* description);
// Splits a repository name: BASE:RepDB:DATABASE:RepPrj:PROJECT:RepVer:VERSION:RepDsc:DESCRIPTION.
// Returns 1 for a valid name, 0 when the name has another form, or -1 when its database or project
// is missing.
int dpgRepositoryNameParse(const char* name, char** base, char** database, char** project,
                           char** version, char** description);
