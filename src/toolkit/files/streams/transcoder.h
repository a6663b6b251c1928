// Inside the library: the text of a stream on its way between the file's encoding and narrow text.
//
//   while (text.isEmpty() && ...) text.take(block, isLast);
//   length = text.give(buffer, room, isLine);
//
// What a block or a buffer cuts in half waits here, so the pieces joined are the whole text.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

class btkUConverter;

// Bytes at the end of UTF-8 that begin a character whose rest is missing.
int32_t pfaCutBytes(std::string_view text);

class pfaTranscoder {
 public:
  static constexpr int32_t kBlock = 4096;

  // `substitute`: a byte for what the encoding lacks, see btkSubstitution.
  pfaTranscoder(int32_t encoding, int32_t substitute);
  ~pfaTranscoder();
  pfaTranscoder(const pfaTranscoder&) = delete;
  bool isOpen() const { return file_ && narrow_; }  // else the encoding is unknown

  // ---- Reading

  bool isEmpty() const { return next_ == end_; }

  // The next bytes of the file, at most a block, when it is empty. `isLast`: nothing follows.
  bool take(std::string_view bytes, bool isLast);

  // Whole characters of at most `room` bytes; of a line up to and with its line feed.
  int32_t give(char* text, int32_t room, bool isLine);
  std::string giveCharacter();

  bool putBack(char byte);  // false: it isn't what was given last

  // Where the next character lies in the file. Within a line this is no place to start from when the encoding has
  // shifts.
  int64_t position() const;
  void restart(int64_t position);  // what waits is forgotten

  // ---- Writing

  // The file's bytes for the first part of the text, which moves on. `isLast`: also for a character that was never
  // finished, and back to ASCII in an encoding with shifts.
  bool encode(std::string_view* text, bool isLast, std::string* bytes);

 private:
  static constexpr int32_t kWaiting = 128;  // more than the converter keeps from an earlier block

  int64_t positionOf(int32_t unit) const;

  btkUConverter* file_ = nullptr;
  btkUConverter* narrow_ = nullptr;
  const int32_t unitSize_;

  // A unit can't take less than a byte of the file, so a block has room. An offset of -1 is a byte that waited from
  // before.
  std::array<char16_t, kBlock + kWaiting> units_;
  std::array<int32_t, kBlock + kWaiting> offsets_;
  int32_t next_ = 0, end_ = 0;
  int64_t waitingStart_ = 0, offsetStart_ = 0, blockEnd_ = 0;
};
