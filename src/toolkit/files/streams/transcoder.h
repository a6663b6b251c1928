// Inside the library: converts text between a file's encoding and the toolkit's narrow text.
//
//   while (text.isEmpty() && ...) text.take(block, isLast);
//   length = text.give(buffer, room, isLine);
//
// If a block or a buffer ends within a character, the rest is kept here, so the pieces together
// give the whole text.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

class btkUConverter;

// Returns how many bytes at the end of a UTF-8 text belong to a character that isn't complete.
int32_t pfaCutBytes(std::string_view text);

class pfaTranscoder {
 public:
  static constexpr int32_t kBlock = 4096;

  // `encoding` is the encoding of the file. `substitute` says what is written for characters that
  // this encoding doesn't have (btkSubstitution).
  pfaTranscoder(int32_t encoding, int32_t substitute);
  ~pfaTranscoder();
  pfaTranscoder(const pfaTranscoder&) = delete;
  bool isOpen() const { return file_ && narrow_; }  // false: the encoding is unknown

  // ---- Reading

  bool isEmpty() const { return next_ == end_; }

  // Converts the next bytes of the file, at most kBlock, and keeps the text for give(). Only
  // allowed when isEmpty(). `isLast` says that the file has ended. Returns false if the conversion
  // fails.
  bool take(std::string_view bytes, bool isLast);

  // Stores converted text in `text`: as many whole characters as fit into `room` bytes. With
  // `isLine`, stops after the first line feed. Returns the number of bytes stored.
  int32_t give(char* text, int32_t room, bool isLine);
  std::string giveCharacter();

  bool putBack(char byte);  // false: `byte` isn't the one that was returned last

  // Returns the position of the next character in the file. In an encoding with shift sequences
  // (bytes that switch to another character set), reading can only be continued from there if a
  // line begins at that position.
  int64_t position() const;
  void restart(int64_t position);  // drops all text that is kept here

  // ---- Writing

  // Converts the first part of `text` to the file's encoding, and removes it from `text`. With
  // `isLast`, also writes a character that was never completed, and returns to ASCII in encodings
  // with shift sequences (bytes that switch to another character set). Returns false if the
  // conversion fails.
  bool encode(std::string_view* text, bool isLast, std::string* bytes);

 private:
  static constexpr int32_t kWaiting = 128;  // more than the converter keeps from earlier blocks

  int64_t positionOf(int32_t unit) const;

  btkUConverter* file_ = nullptr;
  btkUConverter* narrow_ = nullptr;
  const int32_t unitSize_;

  // Converted characters as UTF-16 units, and the position of each in the file. Each unit takes at
  // least one byte of the file, so a block always fits. An offset of -1 marks a character that
  // began in an earlier block.
  std::array<char16_t, kBlock + kWaiting> units_;
  std::array<int32_t, kBlock + kWaiting> offsets_;
  int32_t next_ = 0, end_ = 0;
  int64_t waitingStart_ = 0, offsetStart_ = 0, blockEnd_ = 0;
};
