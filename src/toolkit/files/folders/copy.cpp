// Copying files by name, and between open streams.
#include <string.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <utility>

#include "platform/plat/file.h"
#include "toolkit/crypto/twofish.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/host.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/streams/container.h"
#include "toolkit/files/streams/replacement.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"

namespace {

bool isLocal(const pfa* file) { return file->location == PFA_STD_FILESYSTEM; }

// Copies the rest of the open file `from` to the open file `to`, and closes `from`. Returns a
// pfaStatus. Even if it is 0, closing `to` may fail later, because its last data can't be written.
int32_t copyStream(pfa* from, pfa* to) {
  constexpr int64_t kLeast = 4096;
  constexpr int64_t kMost = 4194304;
  int64_t size = 131072;
  pfa_get_file_size(from, &size);
  const auto room = static_cast<int32_t>(std::clamp(size, kLeast, kMost));
  const auto block = std::make_unique<char[]>(room);
  int32_t status = PFA_E_NO_ERROR;
  while (status == PFA_E_NO_ERROR) {
    int32_t count = 0;
    status = pfa_read_file(from, room, &count, block.get());
    const int32_t written = count > 0 ? pfa_write_file(to, count, block.get()) : 0;
    if (written != 0) status = written;
  }
  const int32_t closed = pfa_close(from);
  return status == PFA_E_QUIT ? closed : status;
}

// Opens the file `to`, copies the open file `from` into it, and closes both. If that fails, deletes
// `to`, except for an encrypted file, which still has its old contents. `choice` says which version
// of `to` is written (pfaVersionChoice). Returns a pfaStatus.
int32_t copyIntoFile(pfa* from, pfa* to, int32_t choice) {
  int32_t status = pfa_fopen_a(to, choice, "wb");
  if (status != 0) {
    static_cast<void>(pfa_close(from));
    return status;
  }
  // An encrypted file has its old contents until it is closed, and keeps them after a failure.
  const bool hasOld = choice == PFA_AS_NAMED && pfa_has_flag(to, PFA_SUBSTITUTE);
  status = copyStream(from, to);
  if (status != 0) to->stream->failure = status;
  const int32_t closed = pfa_close(to);
  if (status == 0) status = closed;
  if (status != 0 && !hasOld) static_cast<void>(pfa_delete_file(to, PFA_DELETE_NAMED));
  return status;
}
// Replaces the file `old` by a copy of the open file `from`, but only when the copy is complete.
// Closes `from`. Returns a pfaStatus.
int32_t copyInPlaceOf(pfa* old, pfa* from) {
  pfaReplacement fresh(old);
  int32_t status = fresh.open(u"wb");
  if (status != 0) {
    static_cast<void>(pfa_close(from));
    return status;
  }
  status = copyStream(from, fresh.file());
  return status != 0 ? status : fresh.finish();
}

// Copies a file by reading one stream and writing another. Bytes are copied as they are on disk,
// unless only one of the two files is encrypted. `enciphers` says that the copy of a plain file has
// to be. `toChoice` says which version of `to` is written (pfaVersionChoice). Returns a pfaStatus.
int32_t copyThroughStreams(pfa* from, pfa* to, int32_t toChoice, bool enciphers) {
  const uint32_t rawFrom = from->flags & PFA_RAW;
  const uint32_t rawTo = to->flags & PFA_RAW;
  if (rawFrom == rawTo && !enciphers) {
    from->flags |= PFA_RAW;
    to->flags |= PFA_RAW;
  }
  const bool isReplaced =
      toChoice == PFA_AS_NAMED && isLocal(to) && pfa_has_flag(to, PFA_RAW) && pfa_access(to, 2);
  int32_t status = pfa_fopen_a(from, PFA_AS_NAMED, "rb");
  if (status == 0) {
    status = isReplaced ? copyInPlaceOf(to, from) : copyIntoFile(from, to, toChoice);
  }
  from->flags = (from->flags & ~PFA_RAW) | rawFrom;
  to->flags = (to->flags & ~PFA_RAW) | rawTo;
  return status;
}

// Lets the system copy the file, with its times and permissions. `toChoice` says which version of
// `to` is written (pfaVersionChoice). If that is the next version, and another process creates it
// first, the version after it is tried. Returns a pfaStatus.
int32_t copyOnDisk(pfa* from, pfa* to, int32_t toChoice) {
  for (;;) {
    if (toChoice != PFA_AS_NAMED) {
      int32_t version = 0;
      const int32_t status = pfa_get_file_version(to, toChoice, &version);
      if (status != 0) return status;
      to->version = static_cast<int16_t>(version);
    }
    const bool isNext = toChoice == PFA_NEXT;
    const uint32_t flags = isNext ? uint32_t{plat::COPY_ONLY_NEW} : 0;
    const bool isCopied =
        btk_disk().copyFile(pfafs_path(from).c_str(), pfafs_new_path(to).c_str(), flags);
    const int error = errno;
    dir_cache_invalidate_pfa(to, false);
    if (isCopied) return PFA_E_NO_ERROR;
    errno = error;
    if (!isNext || error != EEXIST) return pfafs_status_of_errno();
  }
}

// Gives a copy the permissions and the time of the original, as far as the disk allows it.
void takeAttributes(pfa* from, pfa* to) {
  static_cast<void>(pfafs_copy_permissions(from, to));
  static_cast<void>(pfa_copy_file_mtime(from, to));
}

// Stores the newest existing version of the file in the file record `file`, which names that
// version from now on. Returns a pfaStatus.
int32_t nameNewest(pfa* file) {
  int32_t version = 0;
  const int32_t status = pfa_get_file_version(file, PFA_NEWEST, &version);
  if (status == 0) pfaNameVersion(file, version);
  return status;
}

// Returns whether the copy would replace a file that may not be written. On the local disk, a copy
// only replaces the file with exactly this name, so files whose names differ in case needn't be
// searched for.
bool isProtected(pfa* to) {
  if (isLocal(to) && !pfafs_is_taken(to)) return false;
  return pfa_access(to, 0) && !pfa_access(to, 2);
}

}  // namespace

int32_t pfa_copy_file(bool overwrite, pfa* from, int32_t fromChoice, pfa* to, int32_t toChoice) {
  if (!pfa_is_valid(from) || pfa_is_dir(from) || !pfa_is_valid(to) || fromChoice < PFA_AS_NAMED ||
      fromChoice > PFA_NEWEST || toChoice < PFA_AS_NAMED || toChoice > PFA_NEXT) {
    return PFA_E_NOT_VALID;
  }
  if (pfa_is_open(from) || pfa_is_open(to)) {
    dbg_err_order_debug(__func__, pfa_is_open(from) ? "Cannot copy from an opened file"
                                                    : "Cannot copy to an opened file");
    return PFA_E_NOT_ALLOWED;
  }
  if (pfa_is_local_host(from) == 0 || pfa_is_local_host(to) == 0) return PFA_E_NOT_ALLOWED;
  if (fromChoice == PFA_NEWEST) {
    if (const int32_t status = nameNewest(from)) return status;
  }
  if (!pfa_access(from, 0)) return PFA_E_NOT_FOUND;
  if (!pfa_access(from, 4)) return PFA_E_NO_ACCESS;

  pfaScratch inside;
  pfa* const given = to;
  if (pfa_is_dir(to)) {
    if (!pfa_access(to, 2)) return PFA_E_NO_ACCESS;
    if (const int32_t status = pfaSameEntryIn(to, from, &inside)) return status;
    to = &inside;
  }
  if (toChoice == PFA_NEWEST) {
    if (const int32_t status = nameNewest(to)) return status;
    toChoice = PFA_AS_NAMED;
  }
  if (!overwrite && toChoice != PFA_NEXT && isProtected(to)) return PFA_E_EXIST;
  const bool isOnDisk = isLocal(from) && isLocal(to), enciphers = pfac_enciphers_copy(from, to);
  const int32_t status = isOnDisk && !enciphers ? copyOnDisk(from, to, toChoice)
                                                : copyThroughStreams(from, to, toChoice, enciphers);
  if (status != 0) return status;
  if (isOnDisk && enciphers) takeAttributes(from, to);
  pfaTellListeners(PFA_COPIED_FILE, from, to);
  return to == given ? int32_t{PFA_E_NO_ERROR} : pfaTakeName(to, given);
}

int32_t pfa_copy_open_files(pfa* from, pfa* to) {
  const auto isOpenFile = [](pfa* file) { return pfa_is_open(file) && !pfa_is_dir(file); };
  return isOpenFile(from) && isOpenFile(to) ? copyStream(from, to) : int32_t{PFA_E_NOT_VALID};
}

int32_t pfa_and_copy(pfa* from, pfa* to, const uint8_t* key, int32_t keyLength, bool deciphers) {
  constexpr int32_t kPiece = 16384;
  constexpr int32_t kCipherBlock = 16;
  constexpr int32_t kLongestKey = 32;
  if (!pfa_is_open(from) || !pfa_is_open(to)) return PFA_E_NOT_VALID;
  if (!from->stream || !to->stream || !from->stream->isBinary || !to->stream->isBinary) {
    return PFA_NO_STREAM;
  }
  if (!key || keyLength < 1) return PFA_E_INVALID_INPUT;
  keyLength = std::min(keyLength, kLongestKey);

  twofish_key cipherKey = {};
  twofish_cipher cipher = {};
  if (twofish_make_key(&cipherKey, keyLength * 8, nullptr) != TWOFISH_OK ||
      twofish_cipher_init(&cipher, TWOFISH_ECB, nullptr) != TWOFISH_OK) {
    return PFA_E_ERROR;
  }
  for (int32_t i = 0; i < keyLength; i++) {
    cipherKey.words[i / 4] |= static_cast<uint32_t>(key[i]) << (8 * (i % 4));
  }
  twofish_rekey(&cipherKey);

  const auto piece = std::make_unique<uint8_t[]>(kPiece);
  const auto transform = deciphers ? twofish_block_decrypt : twofish_block_encrypt;
  int32_t status = PFA_E_NO_ERROR;
  bool wasWhole = true;
  while (status == PFA_E_NO_ERROR) {
    int32_t count = 0;
    status = pfa_read_file(from, kPiece, &count, piece.get());
    if (count > 0 && !wasWhole) dbg_err_crash(__func__, "read size problem");
    wasWhole = count % keyLength == 0;
    const int32_t whole = count / keyLength * keyLength / kCipherBlock * kCipherBlock;
    if (whole > 0) transform(&cipher, &cipherKey, piece.get(), whole * 8, piece.get());
    const int32_t written = count > 0 ? pfa_write_file(to, count, piece.get()) : 0;
    if (written == 0) continue;
    dbg_err_crash(__func__, "write problem");
    status = written;
  }
  explicit_bzero(&cipherKey, sizeof cipherKey);
  return status == PFA_E_QUIT ? int32_t{PFA_E_NO_ERROR} : status;
}
