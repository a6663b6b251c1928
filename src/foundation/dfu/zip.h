// Zip packages: from lists of files or whole folders, and back into a folder.
//
// An archive is written beside its place and takes it once it is whole, so a failed run leaves an
// existing archive as it was. Entries are files only, with '/' in their names; folders that are
// empty aren't packed.
//
// Unpacking never writes outside the folder it is given, whatever the names in the archive say.
#pragma once

#include <cstdint>
#include <string>

struct dfuEarlierFiles;
struct zlib_filefunc64_def_s;

// ---- Packing: 0, or -1 (reported). A file that can't be read is reported and left out.

// Each file under its name without a folder. With `removeAfter` the packed ones are removed.
int dfuZipAddFiles(const char* archiveName, const char* const* files, int32_t count,
                   bool removeAfter, bool append);
int dfuZipAppendFiles(const char* archiveName, const char* const* files, int32_t count,
                      bool removeAfter);
int dfuZipCreateFromFiles(const char* archiveName, const char* const* files, int32_t count,
                          bool removeAfter);

// A folder with all below it, without links to other folders.
int dfuZipCreate(const char* directory, const char* archiveName);

// The same with only those files whose names are in the list (dfuZipNameIncluded).
int dfuZipCreateFiltered(const char* directory, const char* archiveName, const char* const* names,
                         int32_t count);

// Compares without regard to case and to a version at the end: "part.prt.3" is "PART.PRT".
bool dfuZipNameIncluded(const char* fileName, const char* const* names, int32_t count);

// Lets `change` replace the contents of the files whose names, without their folders, contain
// `namePart`; it answers whether it did. False (not reported) when one of them can't be read or the
// archive can't be written. A file that is no archive has none. All of them together can have
// DFU_LONGEST_TEXT bytes: a small archive can hold a lot.
constexpr uint64_t DFU_LONGEST_TEXT = 64 << 20;
bool dfuZipChangeFiles(const char* archiveName, const char* namePart,
                       bool (*change)(std::string* contents));

// ---- Unpacking

// 1, or -1 (reported). When both outs are given, the full name of each file is appended to the
// array, also before a failure; the caller frees names and array. Entries that would leave the
// folder are left out with a warning.
//
// Files of the same names are replaced. With `earlierFiles` they are kept, also after a failure
// (earlier_files.h).
int dfuUnzip(const char* archiveName, const char* directory, char*** pathsOut, int32_t* countOut,
             dfuEarlierFiles* earlierFiles = nullptr);

// Unpacks the entry `name`, with its folders, to the file `path`. False (not reported) when the archive
// doesn't have it, it can't be read, or it is longer than DFU_LONGEST_TEXT.
bool dfuUnzipEntry(const char* archiveName, const char* name, const char* path);

// Unpacks a package into a new temporary folder. Returns the name of its structure file, null on
// failure (reported); the caller frees the name and removes the folder.
char* dfuPackageUnpack(const char* packageName);

// ---- The archive library with this system's file names

// `appendMode`: 0 creates, 2 adds to an existing archive. Null on failure.
void* dfuZipOpen(const char* name, int appendMode);
void* dfuUnzOpen(const char* name);

// Starts an entry; 0 on success. `large` makes room for 4 GB and more.
int dfuZipOpenNewFile(void* archive, const char* entryName, bool large = false);

void dfuZipFileFuncsUtf8(zlib_filefunc64_def_s* functions);
