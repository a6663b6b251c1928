// Composing, splitting and correcting file names. Text only, but for the searches for a free name.
//
// Returned texts belong to the caller; null parts count as empty.
#pragma once

#include <cstdint>

// Absolute, with single forward slashes, without "." and "..". A colon is a character like any
// other, but for that of a drive letter at the very start.
char* dpgFileNameCorrect(const char* path);

char* dpgFileNameBuild(const char* directory, const char* name, const char* extension);

// DIRECTORY/SUBDIRECTORY/FURTHER/NAME.EXTENSION
char* dpgFileNameCreateInSubDir(const char* directory, const char* subDirectory,
                                const char* furtherDirectory, const char* name,
                                const char* extension);
// The same with the sub-folder "olfiles", "qavconnect" or "texture" when `inSubDirectory` is true.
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
// With DPG_VDI_LIBRARY the further folder is used and the extension is "vdl", else "vdi".
char* dpgFileNameCreateInVdifiles(const char* directory, bool inSubDirectory,
                                  const char* furtherDirectory, const char* name, uint32_t flags);

// NAME_NUMBER, or NAME for a negative number. `isShort` cuts the name so that the result has at
// most 8 characters; null when the number alone has more (reported).
char* dpgFileNameCreateBase(const char* name, int number, bool isShort);

// Names that no file has yet, tried with the numbers 0 to 999; null when all are taken (reported).
char* dpgFileNameCreateTemp(const char* path);  // the number takes the extension's place
char* dpgFileNameCreateTempInTempDir(const char* name);
char* dpgFileNameCreateTempFileInDirEx(const char* directory, const char* prefix,
                                       const char* extension);
char* dpgFileNameCreateTempFileInTempDir(const char* prefix, const char* extension);

const char* dpgFileNameSkipPath(const char* path);  // the part after the last separator

const char* dpgFileNameVersion(const char* path);  // ".12" of "plate.prt.12"; null without one

// Any of the outs may be null. "a/name.prt.3" gives "a/", "name.prt" and "3".
void dpgFileNameSplit(const char* path, char** directory, char** base, char** extension);

void dpgFileNameToSlashes(char* path);
void dpgFileNameToBackslashes(char* path);

// `buffer` must hold six times the name.
void dpgFileNameEscapeXml(const char* name, char* buffer);

// BASE:RpExt:EXTENSION:WkSp:WORKSPACE:Part:PART:Form:FORM, null parts left out with their tags;
// null when all are empty.
char* dpgSourceNameCreate(const char* base, const char* extension, const char* workspace,
                          const char* part, const char* form);
// Outs that are null aren't wanted; missing parts come back as null.
void dpgSourceNameParse(const char* name, char** base, char** extension, char** workspace,
                        char** part, char** form);

// BASE:RepDB:DATABASE:RepPrj:PROJECT:RepVer:VERSION:RepDsc:DESCRIPTION
char* dpgRepositoryNameCreate(const char* base, const char* database, const char* project,
                              const char* version, const char* description);
// 1 when parsed, 0 when the name is no repository location, -1 when database or project is missing.
int dpgRepositoryNameParse(const char* name, char** base, char** database, char** project,
                           char** version, char** description);
