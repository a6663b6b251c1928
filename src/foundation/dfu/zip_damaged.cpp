// Changing the contents of files in an archive whose central list is cut off or damaged.
//
// Such an archive can still be repaired, since each entry has a header of its own:
//   "PK\3\4"  2 version  2 flags  2 compression  4 time  4 checksum  4 packed size  4 size
//   2 length of the name  2 length of further fields  name  further fields  the packed file
// The numbers are lengths in bytes. The central list repeats checksum and sizes, so what is left of
// the list is changed, too ("12" stands for 12 bytes that don't matter here):
//   "PK\1\2"  12  4 checksum  4 packed size  4 size  2 length of the name  12
//   4 position of the entry's header  name  ...
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "foundation/dfu/zip.h"
#include "foundation/dfu/zip_private.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "platform/plat/file.h"

namespace {

constexpr std::string_view kEntry("PK\3\4", 4), kListed("PK\1\2", 4);
enum Place : size_t {
  FLAGS = 6,
  METHOD = 8,
  CHECKSUM = 14,
  PACKED_SIZE = 18,
  SIZE = 22,
  NAME_LENGTH = 26,
  EXTRA_LENGTH = 28,
  HEADER_SIZE = 30,

  LISTED_CHECKSUM = 16,
  LISTED_NAME_LENGTH = 28,
  LISTED_PLACE = 42,
  LISTED_SIZE = 46,
};
constexpr size_t kSums = 12;  // size of the checksum and both sizes together
enum Flag : uint16_t { ENCRYPTED = 0x1, SIZES_FOLLOW = 0x8 };
enum Method : uint16_t { STORED = 0, DEFLATED = 8 };

template <class T>
T numberAt(std::string_view bytes, size_t place) {
  T number;
  memcpy(&number, bytes.data() + place, sizeof number);
  return number;
}
void setNumber(std::string* bytes, size_t place, uint32_t number) {
  memcpy(bytes->data() + place, &number, sizeof number);
}

// True when the entry's name, without its folders, contains `namePart`. The name is cut at the
// greatest valid length, since a damaged length can be anything.
bool isNamed(std::string_view entry, const char* namePart) {
  const std::string name(entry.substr(0, kLongestEntryName));
  return strstr(dpgFileNameSkipPath(name.c_str()), namePart);
}

// Reads an archive piece by piece. It isn't mapped into memory, since another program may shorten
// it meanwhile, and reading behind the new end would then end the process.
class ArchiveBytes {
 public:
  explicit ArchiveBytes(const char* name)
      : file_(plat::IsRegular(name) ? plat::Open(name, O_RDONLY) : -1) {
    struct stat information;
    if (file_ >= 0 && fstat(file_, &information) == 0) {
      size_ = static_cast<size_t>(information.st_size);
    }
  }
  ~ArchiveBytes() {
    if (file_ >= 0) close(file_);
  }
  ArchiveBytes(const ArchiveBytes&) = delete;

  size_t size() const { return size_; }

  // False when the archive has become shorter since it was opened, or can't be read to its end.
  bool isWhole() const { return isWhole_; }

  // Returns `length` bytes from `place` on, or fewer when the archive ends before. Bytes that can't
  // be read, although they were there when the archive was opened, are 0.
  std::string read(size_t place, size_t length) {
    std::string bytes(std::min(length, size_ - std::min(place, size_)), '\0');
    // Takes the bytes from memory if `from` has read them already. Otherwise an archive that
    // consists of "PK" marks would need a system call for each of them, and block the process for
    // minutes.
    if (place >= windowStart_ && place + bytes.size() <= windowStart_ + window_.size()) {
      window_.copy(bytes.data(), bytes.size(), place - windowStart_);
      return bytes;
    }
    size_t count = 0;
    while (count < bytes.size()) {
      const ssize_t more = pread(file_, bytes.data() + count, bytes.size() - count,
                                 static_cast<off_t>(place + count));
      if (more <= 0) {
        isWhole_ = false;
        size_ = place + count;
        break;
      }
      count += static_cast<size_t>(more);
    }
    return bytes;
  }

  // Returns some bytes from `place` on, at least `least` unless the archive ends before. They are
  // valid until the next call.
  std::string_view from(size_t place, size_t least) {
    constexpr size_t kWindow = 1 << 16;
    if (place < windowStart_ || place + least > windowStart_ + window_.size()) {
      window_ = read(place, std::max(least, kWindow));
      windowStart_ = place;
    }
    return std::string_view(window_).substr(place - windowStart_);
  }

  // Returns the first place of `text` that isn't before `place`, or npos.
  size_t find(std::string_view text, size_t place) {
    while (true) {
      const std::string_view bytes = from(place, text.size());
      if (bytes.size() < text.size()) return std::string_view::npos;
      const size_t found = bytes.find(text);
      if (found != std::string_view::npos) return place + found;
      place += bytes.size() - text.size() + 1;
    }
  }

  // Returns true when `place` is the end of the archive, or when a header, an entry of the central
  // list or another structure of a zip file begins there.
  bool isRecord(size_t place) {
    constexpr char kEnd = 8;  // the last record type is "PK\7\x8"
    const std::string mark = read(place, 3);
    if (mark.size() < 3) return place == size_;
    return mark.starts_with("PK") && mark[2] > 0 && mark[2] < kEnd;
  }

  size_t findRecord(size_t place) {
    while ((place = find("PK", place)) != std::string_view::npos && !isRecord(place)) place++;
    return std::min(place, size_);
  }

 private:
  const int file_;
  size_t size_ = 0;
  bool isWhole_ = true;
  std::string window_;  // the bytes that were read last
  size_t windowStart_ = 0;
};

// Decompresses the file that begins at `start` in the archive, and appends it to `contents`.
// `length` receives the number of packed bytes. Returns Z_STREAM_END for a complete
// file, Z_BUF_ERROR when the archive ends before it, or another code for damaged data and for more
// than `longest` bytes of contents.
int unpack(ArchiveBytes* archive, size_t start, size_t longest, std::string* contents,
           size_t* length) {
  z_stream stream = {};
  if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return Z_MEM_ERROR;
  int status = Z_OK;
  *length = 0;
  while (status == Z_OK) {
    char block[8192];
    const std::string_view packed = archive->from(start + *length, 1).substr(0, sizeof block);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream.avail_in = static_cast<uInt>(packed.size());
    stream.next_out = reinterpret_cast<Bytef*>(block);
    stream.avail_out = sizeof block;
    status = inflate(&stream, Z_NO_FLUSH);
    *length += packed.size() - stream.avail_in;
    contents->append(block, sizeof block - stream.avail_out);
    if (contents->size() > longest) status = Z_MEM_ERROR;
  }
  inflateEnd(&stream);
  return status;
}

std::string pack(const std::string& contents, bool isWhole) {
  z_stream stream = {};
  if (deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    return "";
  }
  std::string packed(deflateBound(&stream, contents.size()) + 16, '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(contents.data()));
  stream.avail_in = static_cast<uInt>(contents.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, isWhole ? Z_FINISH : Z_SYNC_FLUSH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

uint32_t checksum(const std::string& contents) {
  return static_cast<uint32_t>(crc32(0, reinterpret_cast<const Bytef*>(contents.data()),
                                     static_cast<uInt>(contents.size())));
}

// New bytes that replace a range of the archive.
struct Change {
  size_t begin, end;
  std::string bytes;
};

class DamagedArchive {
 public:
  DamagedArchive(const char* name, bool mayGrow) : name_(name), file_(name), mayGrow_(mayGrow) {}

  // Calls `change` with each file in the archive whose name contains `namePart`, and collects the
  // changed bytes, like dfuZipChangeFiles. Returns false when an entry can't be read; a file that
  // is cut off at the end of the archive is no failure.
  bool changeFiles(const char* namePart, bool (*change)(std::string* contents)) {
    bool allRead = true;
    std::set<size_t> known;
    size_t at = 0;
    while ((at = file_.find(kEntry, at)) != std::string_view::npos &&
           at + HEADER_SIZE < file_.size()) {
      const std::string header = file_.read(at, HEADER_SIZE + kLongestEntryName);
      const size_t nameLength = numberAt<uint16_t>(header, NAME_LENGTH);
      const size_t start = HEADER_SIZE + nameLength + numberAt<uint16_t>(header, EXTRA_LENGTH);
      // An entry whose size isn't in the header may contain bytes that look like another header.
      // They are ignored unless a file to be changed seems to have that name.
      const bool hasSize = !(numberAt<uint16_t>(header, FLAGS) & SIZES_FOLLOW);
      size_t length = hasSize ? numberAt<uint32_t>(header, PACKED_SIZE) : 0;
      if (at + start < file_.size() && isNamed(header.substr(HEADER_SIZE, nameLength), namePart)) {
        allRead &= changeEntry(at, start, &length, change);
        known.insert(at);
      }
      // The next entry should begin at `next`. If none begins there, the size in this header is
      // damaged. The search then goes on directly behind the start of this header, so that no entry
      // is skipped.
      const size_t next = at + start + length;
      at = std::max(file_.isRecord(next) ? next : at + kEntry.size(),
                    changes_.empty() ? 0 : changes_.back().end);
    }
    return changeList(namePart, known) && allRead && file_.isWhole();
  }

  bool write() {
    if (changes_.empty()) return true;
    dfuNewArchive archive(name_, true);
    FILE* to = plat::FopenOwn(archive.workName().c_str(), "wb");
    if (!to) return false;
    size_t at = 0;
    const auto add = [to](std::string_view bytes) { fwrite(bytes.data(), 1, bytes.size(), to); };
    const auto copyUntil = [&](size_t end) {
      while (at < end && at < file_.size()) {
        const std::string_view bytes = file_.from(at, 1).substr(0, end - at);
        add(bytes);
        at += bytes.size();
      }
    };
    for (const Change& change : changes_) {
      copyUntil(change.begin);
      add(change.bytes);
      at = change.end;
    }
    copyUntil(file_.size());
    const bool isWritten = file_.isWhole() && !ferror(to);
    return fclose(to) == 0 && isWritten && archive.finish();
  }

 private:
  // Changes one entry whose header is at `at`. Its packed file begins `start` bytes after that and
  // has `length` bytes, which is corrected here if it is unknown or wrong. Returns false when the
  // file can't be read completely or its new contents don't fit.
  bool changeEntry(size_t at, size_t start, size_t* length, bool (*change)(std::string*)) {
    std::string header = file_.read(at, start);
    const size_t packed = at + start;
    const auto method = numberAt<uint16_t>(header, METHOD);
    const auto flags = numberAt<uint16_t>(header, FLAGS);
    if (flags & ENCRYPTED) return true;  // without the key nobody can read the file
    if (method != STORED && method != DEFLATED) return false;

    std::string contents;
    bool isWhole = true, isGood = true;
    if (method == STORED) {
      if (*length == 0 || !file_.isRecord(packed + *length)) {
        *length = file_.findRecord(packed) - packed;
      }
      if (*length > bytesLeft_) return false;
      contents = file_.read(packed, *length);
    } else {
      const int status = unpack(&file_, packed, bytesLeft_, &contents, length);
      if (status == Z_MEM_ERROR) return false;
      isWhole = status == Z_STREAM_END;
      isGood = isWhole || status == Z_BUF_ERROR;
    }
    bytesLeft_ -= contents.size();
    const uint32_t before = checksum(contents), stored = numberAt<uint32_t>(header, CHECKSUM);
    if (!change(&contents)) {
      // `change` has found nothing to change in the decompressed text. But in a damaged file it may
      // have missed a place, so this result is only accepted when the file is intact.
      const bool isCut = packed + numberAt<uint32_t>(header, PACKED_SIZE) > file_.size();
      return isGood && (isCut || flags & SIZES_FOLLOW || stored == before);
    }
    std::string bytes = method == STORED ? contents : pack(contents, isWhole);
    if (bytes.size() > *length && !mayGrow_) return false;
    if (isWhole) {
      header[FLAGS] &= ~SIZES_FOLLOW;
      // The contents of this entry have changed, so it gets a new checksum. But if the old one was
      // already wrong, it stays wrong, so that others still notice the damage.
      if (stored == before || flags & SIZES_FOLLOW) {
        setNumber(&header, CHECKSUM, checksum(contents));
      }
      setNumber(&header, PACKED_SIZE, static_cast<uint32_t>(bytes.size()));
      setNumber(&header, SIZE, static_cast<uint32_t>(contents.size()));
    }
    // Fill the rest of the old space with zeros, so that the following entries keep their
    // positions.
    if (bytes.size() < *length) bytes.resize(*length);
    changes_.push_back({at, at + start + *length, header + bytes});
    return isGood;
  }

  // Updates checksums and sizes in the central list of the archive. `known` has the positions of
  // all headers that were found in front of the files. Returns false when the list names a file to
  // be changed whose header isn't among them, because that header is damaged.
  bool changeList(const char* namePart, const std::set<size_t>& known) {
    bool allKnown = true;
    size_t at = 0;
    const size_t behind = changes_.empty() ? 0 : changes_.back().end;
    std::unordered_map<size_t, std::string> sums;  // the key is the position of the entry's header
    for (const Change& entry : changes_) {
      sums[entry.begin] = entry.bytes.substr(CHECKSUM, kSums);
    }
    for (; (at = file_.find(kListed, at)) != std::string_view::npos &&
           at + LISTED_SIZE <= file_.size();
         at += LISTED_SIZE) {
      const std::string listed = file_.read(at, LISTED_SIZE + kLongestEntryName);
      const size_t header = numberAt<uint32_t>(listed, LISTED_PLACE);
      const size_t nameLength = numberAt<uint16_t>(listed, LISTED_NAME_LENGTH);
      if (isNamed(std::string_view(listed).substr(LISTED_SIZE, nameLength), namePart)) {
        allKnown &= known.contains(header);
      }
      const auto entry = sums.find(header);
      if (entry == sums.end() || at < behind) continue;
      const size_t place = at + LISTED_CHECKSUM;
      changes_.push_back({place, place + kSums, entry->second});
    }
    return allKnown;
  }

  const std::string name_;
  ArchiveBytes file_;
  const bool mayGrow_;
  size_t bytesLeft_ = DFU_LONGEST_TEXT;
  std::vector<Change> changes_;
};

}  // namespace

bool dfuZipChangeDamaged(const char* name, bool mayGrow, const char* namePart,
                         bool (*change)(std::string* contents)) {
  DamagedArchive archive(name, mayGrow);
  const bool allRead = archive.changeFiles(namePart, change);
  return archive.write() && allRead;
}
