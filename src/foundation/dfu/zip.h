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
// The packing functions below return 0, or -1 when the archive can't be written. A source file that
// can't be read is reported and left out, and they still return 0.

// Packs the listed files, each under its name without the folder. dfuZipAddFiles adds to an
// existing archive with `append`, and dfuZipAppendFiles always does; dfuZipCreateFromFiles makes a
// new one. With `removeAfter`, the packed files are removed afterwards. Returns 0, or -1 when the
// archive can't be written.
int dfuZipAddFiles(const char* archiveName, const char* const* files, int32_t count,
                   bool removeAfter, bool append);
int dfuZipAppendFiles(const char* archiveName, const char* const* files, int32_t count,
                      bool removeAfter);
int dfuZipCreateFromFiles(const char* archiveName, const char* const* files, int32_t count,
                          bool removeAfter);

// Packs a folder and everything in it. Links to other folders are left out. Returns 0, or -1 on
// failure.
int dfuZipCreate(const char* directory, const char* archiveName);

// Packs a folder like dfuZipCreate, but only files whose names are in the list. Case doesn't
// matter, nor does a version number at the end of a file's name: "PART.PRT" in the list includes
// "part.prt.3". Returns 0, or -1 on failure.
int dfuZipCreateFiltered(const char* directory, const char* archiveName, const char* const* names,
                         int32_t count);

// Returns true when the list contains the file's name. Case doesn't matter, nor does a version
// number at the end of the name: "part.prt.3" is found as "PART.PRT".
bool dfuZipNameIncluded(const char* fileName, const char* const* names, int32_t count);

// The maximum total size in bytes of the files that dfuZipChangeFiles reads, and the maximum size
// for dfuUnzipEntry. Without a limit, a small archive could expand to a lot.
constexpr uint64_t DFU_LONGEST_TEXT = 64 << 20;

// Calls `change` with the contents of each file in an archive whose name, without its folders,
// contains `namePart`. When `change` returns true, the changed contents are stored. Returns false,
// without reporting an error, when one of these files can't be read or the archive can't be
// written. A file that isn't an archive counts as an archive without files.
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

// Unpacks a package (a zip archive with the files of one product) into a new temporary folder.
// Returns the name of its structure file, which lists the components, or null after reporting an
// error. The caller frees the name and removes the folder.
char* dfuPackageUnpack(const char* packageName);

// ---- The archive library, extended to accept the file names of this system

// Opens an archive for writing and returns the archive library's handle for it, or null on failure.
// `appendMode` is 0 to create the archive, or 2 to add to an existing one.
void* dfuZipOpen(const char* name, int appendMode);
void* dfuUnzOpen(const char* name);

// Starts a new entry in an archive that is open for writing. Returns 0 on success, and any other
// value on failure. With `large`, the entry can have 4 GB or more. `modified` is the file's time in
// seconds since 1970.
int dfuZipOpenNewFile(void* archive, const char* entryName, bool large = false,
                      int64_t modified = 0);

void dfuZipFileFuncsUtf8(zlib_filefunc64_def_s* functions);
