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

// Returns DIRECTORY/SUBDIRECTORY/FURTHER/NAME.EXTENSION.
char* dpgFileNameCreateInSubDir(const char* directory, const char* subDirectory,
                                const char* furtherDirectory, const char* name,
                                const char* extension);
// Like dpgFileNameCreateInSubDir; the sub-folder is "olfiles", "qavconnect" or "texture", or none
// when `inSubDirectory` is false.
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
// Returns a name in the sub-folder "vdifiles". With DPG_VDI_LIBRARY, `furtherDirectory` is used and
// the extension is "vdl"; otherwise it is "vdi".
char* dpgFileNameCreateInVdifiles(const char* directory, bool inSubDirectory,
                                  const char* furtherDirectory, const char* name, uint32_t flags);

// Returns NAME_NUMBER, or NAME for a negative number. With `isShort`, the name is cut so
// that the result has at most 8 characters. Returns null after reporting an error when the
// number alone is too long.
char* dpgFileNameCreateBase(const char* name, int number, bool isShort);

// These functions try the numbers 0 to 999 and return the first name that no file has, or null
// after reporting an error.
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

// Writes the name with XML escapes. `buffer` must have six times the size of `name`.
void dpgFileNameEscapeXml(const char* name, char* buffer);

// Returns BASE:RpExt:EXTENSION:WkSp:WORKSPACE:Part:PART:Form:FORM. Null parts are left out together
// with their tags. Returns null when all parts are empty.
char* dpgSourceNameCreate(const char* base, const char* extension, const char* workspace,
                          const char* part, const char* form);
// Splits a name that has the form of dpgSourceNameCreate. Missing parts become null. Pass null for
// parts that you don't need.
void dpgSourceNameParse(const char* name, char** base, char** extension, char** workspace,
                        char** part, char** form);

// Returns BASE:RepDB:DATABASE:RepPrj:PROJECT:RepVer:VERSION:RepDsc:DESCRIPTION.
char* dpgRepositoryNameCreate(const char* base, const char* database, const char* project,
                              const char* version, const char* description);
// Returns 1 for a valid name, 0 when the name isn't a repository location, or -1 when its database
// or project is missing.
int dpgRepositoryNameParse(const char* name, char** base, char** database, char** project,
                           char** version, char** description);
