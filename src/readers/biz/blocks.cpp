/*
 * Splits a file's content into nested blocks, each a 16-bit word, a length of 1, 2 or 4 bytes and
 * that many bytes of content. forEachBlock takes them off one by one with takeBlock, sorts their
 * tokens with kindOf and hands the known ones to the caller's function, which can call
 * forEachBlock again for the inner level. Contents are views into the file's text, so that text
 * must outlive them.
 */
#include "readers/biz/blocks.h"

#include "foundation/dpg/error.h"

namespace biz {
namespace {

constexpr uint16_t kNewestVersion = 0x208;  // whose blocks are all known

enum TokenKind : uint8_t { UNKNOWN_TOKEN, KNOWN_TOKEN, SKIPPED_TOKEN };

// The order of the tests matters: a bit of 0x0F00 wins over the table, and the table over the bit
// 0x2000. So 0x143 and 0x2038 are skipped, 0x43 is known and 6 is unknown.
TokenKind kindOf(uint16_t token) {
  if (token & 0x0F00) return SKIPPED_TOKEN;
  constexpr struct {
    uint16_t first, last;
  } kKnown[] = {{0, 5},           {16, 24},         {32, 40},         {48, 49},
                {64, 78},         {80, 80},         {112, 114},       {128, 148},
                {0x2000, 0x200A}, {0x2030, 0x2037}, {0x2039, 0x2039}, {0x2040, 0x2049},
                {0x2070, 0x2072}};
  for (const auto& range : kKnown) {
    if (token >= range.first && token <= range.last) return KNOWN_TOKEN;
  }
  return token & 0x2000 ? SKIPPED_TOKEN : UNKNOWN_TOKEN;
}

struct Block {
  uint16_t token;
  std::string_view content;
};

// Takes the first block off `content` and stores it in *block. Returns false when there is no
// complete block.
bool takeBlock(const Source& source, std::string_view* content, Block* block) {
  const auto position = [&] { return static_cast<int>(content->data() - source.start); };
  uint16_t word;
  if (content->size() < sizeof word) return false;
  memcpy(&word, content->data(), sizeof word);
  // The top two bits are the code for the width of the length, and bit 12 is dropped. The word
  // 0x4043 has token 0x43 and code 1, so a length of two bytes follows.
  block->token = word & 0x2FFF;
  const int code = word >> 14;
  if (code == 3) {
    dpgError(11004, 1, "%s - Got BAD ID TAG   BIZ tag %4x, position %d\n", source.path,
             block->token, position());
    return false;
  }
  const size_t width = size_t{1} << code;
  if (content->size() < sizeof word + width) return false;
  // Must start as zero, because a short length fills just the low bytes.
  uint32_t length = 0;
  memcpy(&length, content->data() + sizeof word, width);
  content->remove_prefix(sizeof word + width);
  // `content` now ends where the parent ends, so this is what confines a block to its parent.
  if (length > content->size()) {
    dpgError(11005, 1,
             "Nested Block size greater than parent block size.\n"
             "Tag %x, Parent end %d, child %d+%u\n",
             block->token, position() + static_cast<int>(content->size()), position(), length);
    return false;
  }
  block->content = content->substr(0, length);
  content->remove_prefix(length);
  return true;
}

}  // namespace

bool forEachBlock(const Source& source, const Section& section, std::string_view content,
                  const std::function<Step(uint16_t, std::string_view)>& handle) {
  while (!content.empty()) {
    Block block;
    if (!takeBlock(source, &content, &block)) {
      dpgError(section.corruption, 1, "%s Corruption error in %s\n", source.path, section.name);
      return false;
    }
    const TokenKind kind = kindOf(block.token);
    // The version is looked up anew for each block, since `handle` may set it while it reads a
    // header. Until then it is 0, and an unknown token is an error.
    if (kind == SKIPPED_TOKEN || (kind == UNKNOWN_TOKEN && source.version > kNewestVersion)) {
      dpgWarning(3, "Skipping block with token %d, length %zu\n", block.token,
                 block.content.size());
      continue;
    }
    if (kind == UNKNOWN_TOKEN) {
      dpgError(section.version, 1, "%s Version format error in %s, unknown tag in known version\n",
               source.path, section.name);
      return false;
    }
    const Step step = handle(block.token, block.content);
    // For FAILED, `handle` has already reported the error, so nothing is printed here.
    if (step == UNEXPECTED) {
      dpgError(section.unexpected, 1, "%s unexpected tag (%x) error in %s\n", source.path,
               block.token, section.name);
    }
    if (step != DONE) return false;
  }
  return true;
}

std::string textIn(std::string_view content) {
  const size_t end = content.find('\0');
  // Without a zero the last byte is given up: "red" becomes "re". Empty content gives an empty
  // text without a warning.
  if (end == std::string_view::npos && !content.empty()) {
    content.remove_suffix(1);
    dpgWarning(3, "String was not null terminated: truncated to %s\n",
               std::string(content).c_str());
  }
  return std::string(content.substr(0, end));
}

}  // namespace biz
