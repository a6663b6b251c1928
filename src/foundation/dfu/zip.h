// Zip archives: packing lists of files or whole folders, and unpacking into a folder.
//
// A new archive is written under another name and gets its own name when it is complete, so a
// failure leaves an existing archive unchanged. Archives contain only files, with '/' in their
// names; empty folders aren't packed.
//
// Unpacking never writes outside the given folder, whatever names the archive contains.
#pragma once

#include <cstdint>
#include <string>

struct dfuEarlierFiles;
struct zlib_filefunc64_def_s;

// ---- Packing. Functions return 0, or -1 after reporting an error
//
// A file that can't be read is reported and left out, which is no failure.

// Packs each file under its name without the folder. With `removeAfter`, the packed files are
// removed afterwards.
int dfuZipAddFiles(const char* archiveName, const char* const* files, int32_t count,
                   bool removeAfter, bool append);
int dfuZipAppendFiles(const char* archiveName, const char* const* files, int32_t count,
                      bool removeAfter);
int dfuZipCreateFromFiles(const char* archiveName, const char* const* files, int32_t count,
                          bool removeAfter);

// Packs a folder and everything in it. Links to other folders are left out.
int dfuZipCreate(const char* directory, const char* archiveName);

// Packs a folder like dfuZipCreate, but only files whose names are in the list, as decided by
// dfuZipNameIncluded.
int dfuZipCreateFiltered(const char* directory, const char* archiveName, const char* const* names,
                         int32_t count);

// True when the list contains the name. Case doesn't matter, nor does a version at the end of the
// name: "part.prt.3" is "PART.PRT".
bool dfuZipNameIncluded(const char* fileName, const char* const* names, int32_t count);

// Calls `change` with the contents of all files in an archive whose names, without their folders,
// contain `namePart`. When `change` returns true, the changed contents are stored. Returns false,
// without reporting an error, when one of these files can't be read or the archive can't be
// written. A file that isn't an archive counts as an archive without files.
// The files may have at most DFU_LONGEST_TEXT bytes together, since a small archive
// can expand to a lot.
constexpr uint64_t DFU_LONGEST_TEXT = 64 << 20;
bool dfuZipChangeFiles(const char* archiveName, const char* namePart,
                       bool (*change)(std::string* contents));

// ---- Unpacking

// Unpacks an archive. Returns 1, or -1 after reporting an error. If both `pathsOut` and `countOut`
// are given, the full name of each unpacked file is appended to the array, also when a later file
// fails; the caller frees the names and the array. Entries that would lie outside the folder are
// left out with a warning.
//
// Existing files of the same names are replaced. With `earlierFiles` they are kept, also after a
// failure, and can be put back (earlier_files.h).
int dfuUnzip(const char* archiveName, const char* directory, char*** pathsOut, int32_t* countOut,
             dfuEarlierFiles* earlierFiles = nullptr);

// Unpacks the entry `name`, which includes its folders, to the file `path`. Returns false, without
// reporting an error, when the archive has no such entry, the entry can't be read, or it is longer
// than DFU_LONGEST_TEXT.
bool dfuUnzipEntry(const char* archiveName, const char* name, const char* path);

// Unpacks a package into a new temporary folder. Returns the name of its structure file, or null
// after reporting an error. The caller frees the name and removes the folder.
char* dfuPackageUnpack(const char* packageName);

// ---- The archive library, extended to accept the file names of this system

// `appendMode` 0 creates an archive, 2 adds to an existing one. Returns null on failure.
void* dfuZipOpen(const char* name, int appendMode);
void* dfuUnzOpen(const char* name);

// Starts an entry. Returns 0 on success. With `large`, the entry can have 4 GB or more.
int dfuZipOpenNewFile(void* archive, const char* entryName, bool large = false);

void dfuZipFileFuncsUtf8(zlib_filefunc64_def_s* functions);
