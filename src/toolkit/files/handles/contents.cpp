// Working with the contents of files: copying, replacing text, checksums.
#include <algorithm>
#include <string>

#include "platform/plat/env.h"
#include "platform/plat/moves.h"
#include "platform/win/files.h"
#include "toolkit/files/handles/files.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/runtime/table.h"

namespace {

// Every read here except that for the checksum uses blocks of this size, and `old` in
// pfu_replace_string has to be shorter than one block.
constexpr int32_t kBlock = 512;

int32_t write(PF_File_Ptr* stream, std::string_view text) {
  return pfu_fwrite(stream, static_cast<int32_t>(text.size()), text.data());
}

// Writes `text` to the stream with each `old` replaced. The last bytes may be the beginning of
// another `old`, so they aren't written yet, but left in `text`. Returns a pfuStatus.
int32_t writeReplaced(PF_File_Ptr* stream, std::string_view old, std::string_view replacement,
                      std::string* text) {
  // Everything in `text` before `done` is dealt with. The search goes on behind each match, so
  // matches don't overlap, and a replacement is never searched itself.
  size_t done = 0;
  for (size_t found; (found = text->find(old, done)) != text->npos; done = found + old.size()) {
    int32_t status = write(stream, std::string_view(*text).substr(done, found - done));
    if (status == PFU_SUCCESS) status = write(stream, replacement);
    if (status != PFU_SUCCESS) return status;
  }
  // A match that the next block completes can have at most old.size() - 1 characters here. For
  // "bolt" and a block that ends in "bol", 3 characters are kept and 509 of 512 are written. The
  // minimum matters when less is left behind the last match. `old` must not be empty, or the
  // subtraction would wrap around.
  const size_t kept = std::min(text->size() - done, old.size() - 1);
  const size_t end = text->size() - kept;
  const int32_t status = write(stream, std::string_view(*text).substr(done, end - done));
  text->erase(0, end);
  return status;
}

int32_t copyReplaced(const char* from, const char* to, std::string_view old,
                     std::string_view replacement) {
  pfuOpenStream source, target;
  int32_t status = pfuOpenExisting(from, PFU_BINARY, &source);
  if (status == PFU_SUCCESS) status = pfuOpenEmpty(to, PFU_BINARY, &target);
  std::string text;  // read, but not written yet
  while (status == PFU_SUCCESS) {
    char block[kBlock];
    int32_t got;
    status = pfu_fread(source, kBlock, &got, block);
    // Bytes can arrive together with a status other than success, so they are added and processed
    // before the loop ends.
    text.append(block, got);
    if (status == PFU_SUCCESS || got > 0) {
      const int32_t written = writeReplaced(target, old, replacement, &text);
      if (written != PFU_SUCCESS) return written;
    }
  }
  if (status != PFU_END_OF_FILE) return status;
  // What is left is shorter than `old`, so it can't contain a match and is written as it is.
  status = write(target, text);
  // Closing can fail too. Its status is returned unless the write before it has already failed.
  const int32_t closed = target.close();
  return status == PFU_SUCCESS ? closed : status;
}

}  // namespace

int32_t pfuOpenExisting(const char* path, int32_t mode, PF_File_Ptr** stream) {
  pfuPath name;
  if (!WSTRCOPY_X(name, path)) return PFU_TOO_LONG;
  // With null for the properties, pfu_stat doesn't return PFU_TOO_LARGE, so files of 2 GB or more
  // can be opened.
  const int32_t status = pfu_stat(path, nullptr);
  return status == PFU_SUCCESS ? pfu_fopen(name, PFU_READ, mode, kBlock, stream) : status;
}

int32_t pfuOpenEmpty(const char* path, int32_t mode, PF_File_Ptr** stream) {
  pfuPath name;
  if (!WSTRCOPY_X(name, path)) return PFU_TOO_LONG;
  return pfu_fopen(name, PFU_WRITE | PFU_EMPTY, mode, kBlock, stream);
}

int32_t pfu_replace_string(const char* old, const char* replacement, const char* from,
                           const char* to) {
  const std::string_view wanted = old;
  if (wanted.size() >= kBlock) return pfuMisuse("pfu_replace_string", "string is too long");
  // An empty string would be found at every position without `done` advancing, and writeReplaced
  // would never end.
  if (wanted.empty()) return PFU_BAD_ARGUMENT;
  pfuPath source, target;
  if (!pfuSystemPath(from, source) || !pfuSystemPath(to, target)) return PFU_TOO_LONG;
  const plat::Disk& disk = btk_disk();
  if (disk.areSame(disk.existingPath(source), disk.existingPath(target))) return PFU_BUSY;
  // The result is first built in a temporary file. `to` is touched only after every replacement
  // has succeeded, and the draft is removed in either case.
  const std::string draft = plat::NameBeside(plat::TempFolder() + "/", "replaced", disk);
  if (!disk.makeFile(draft.c_str(), 0600)) return pfu_status_from_errno();
  int32_t status = copyReplaced(from, draft.c_str(), wanted, replacement);
  if (status == PFU_SUCCESS) status = pfu_copy_file_data(draft.c_str(), to);
  disk.unlink(draft.c_str());
  return status;
}

int32_t pfu_copy_stream(PF_File_Ptr* from, PF_File_Ptr* to, int32_t count, int32_t* copied) {
  const bool copiesAll = count == -1;
  // Has 64 bits because a copy of everything can be longer than `count` could express.
  int64_t total = 0;
  int32_t status = PFU_SUCCESS;
  while (status == PFU_SUCCESS && (copiesAll || total < count)) {
    char block[kBlock];
    int32_t got;
    status =
        pfu_fread(from, copiesAll ? kBlock : std::min<int64_t>(kBlock, count - total), &got, block);
    // The end of the file isn't a reason to return yet: bytes that came with it still have to be
    // written. A count of 1300 is read as 512, 512 and 276 bytes.
    if (status != PFU_SUCCESS && status != PFU_END_OF_FILE) return status;
    const int32_t written = pfu_fwrite(to, got, block);
    if (written != PFU_SUCCESS) return written;
    total += got;
  }
  if (copied) *copied = static_cast<int32_t>(std::min<int64_t>(total, INT32_MAX));
  // When everything is copied, the loop can only end at the end of the file, which is then a
  // success.
  return copiesAll ? PFU_SUCCESS : status;
}

int32_t pfu_fchecksum(PF_File_Ptr* stream, uint32_t* value) {
  int32_t status = pfu_fseek(stream, 0, win::FROM_START);
  // These types wrap around on purpose of the format: 65537 bytes give a count of 1, and the sum
  // is kept modulo 256.
  uint16_t count = 0;
  uint8_t sum = 0, difference = 0;
  while (status == PFU_SUCCESS) {
    char block[16384];
    int32_t got;
    status = pfu_fread(stream, sizeof(block), &got, block);
    for (const uint8_t byte : std::string_view(block, got)) {
      count++;
      sum += byte;
      difference ^= byte;
    }
  }
  // Reaching the end is the normal outcome. After any other status `value` stays unchanged.
  if (status != PFU_END_OF_FILE) return status;
  *value = uint32_t{count} << 16 | uint32_t{sum} << 8 | difference;
  return PFU_SUCCESS;
}

int32_t pfu_checksum_file(const char* path, uint32_t* value) {
  pfuOpenStream stream;
  const int32_t status = pfuOpenExisting(path, PFU_BINARY, &stream);
  return status == PFU_SUCCESS ? pfu_fchecksum(stream, value) : status;
}
