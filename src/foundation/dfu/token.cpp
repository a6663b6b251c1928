/*
 * Provides what a tokenizer on a dfuFile needs: characters with a line count, a growing text
 * buffer and a search for names. dfuTokenAttach must run first, since it allocates the text and
 * measures the names. A reader then clears the text, appends characters, gives back the one that
 * ended the token and looks up the result.
 */
#include <cassert>
#include <cstring>

#include "foundation/dfu/file_private.h"
#include "foundation/dfu/token_private.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"

namespace {

constexpr int32_t kFirstCapacity = 256;
constexpr int32_t kLongestToken = 1 << 28;  // 256 MB; only a damaged file has a longer text

}  // namespace

bool dfuTokenAttach(dfuFile* file, uint32_t kind, uint32_t flags, dfuKeyword* keywords,
                    [[maybe_unused]] int32_t firstId) {
  if (!file || !keywords || (file->flags & DFU_WRITE)) return false;
  file->flags &= ~(DFU_PARSER | DFU_XML | DFU_TOKEN_HELD);
  file->flags |= DFU_READ | kind | (flags & (DFU_IGNORE_CASE | DFU_ESCAPES | DFU_JOIN_STRINGS));

  dfuTokenState* token = &file->token;
  // A second attach replaces the tokenizer of the first, so its memory is released before the
  // state is reset.
  free(token->classes);
  free(token->commentStarts);
  free(token->commentEnds);
  free(token->text);
  *token = {};
  token->line = 1;
  token->textCapacity = kFirstCapacity;
  // The extra byte holds the terminating zero, which textCapacity leaves out.
  token->text = static_cast<char*>(dpgCalloc(1, kFirstCapacity + 1));
  token->keywords = keywords;
  for (dfuKeyword* keyword = keywords; *keyword->name; keyword++) {
    assert(keyword->id >= firstId);
    keyword->length = static_cast<int32_t>(strlen(keyword->name));
  }
  return true;
}

int dfuTokenNextChar(dfuFile* file) {
  const int character = dfuFileReadChar(file);
  if (character == '\n') file->token.line++;
  return character;
}

void dfuTokenGiveBack(dfuFile* file, int character) {
  if (character < 0) return;
  // The line feed will be counted again when it is read again.
  if (character == '\n') file->token.line--;
  dfuFileUngetChar(file, character);
}

void dfuTokenClear(dfuFile* file) {
  file->token.textLength = 0;
  file->token.text[0] = '\0';
}

bool dfuTokenAppend(dfuFile* file, int character) {
  dfuTokenState* token = &file->token;
  // Doubling from 256 reaches exactly 1 << 28, so this check also stops the capacity from growing
  // further.
  if (token->textLength == kLongestToken) return false;
  if (token->textLength == token->textCapacity) {
    token->textCapacity *= 2;
    token->text = static_cast<char*>(dpgRealloc(token->text, token->textCapacity + 1));
  }
  token->text[token->textLength++] = static_cast<char>(character);
  token->text[token->textLength] = '\0';
  return true;
}

const dfuKeyword* dfuTokenFindName(const dfuFile* file, bool ignoreCase) {
  const dfuTokenState& token = file->token;
  for (const dfuKeyword* keyword = token.keywords; *keyword->name; keyword++) {
    // Without this, "beg" would match the start of "begin".
    if (keyword->length != token.textLength) continue;
    if (ignoreCase ? dpgStrnicmp(keyword->name, token.text, keyword->length) == 0
                   : memcmp(keyword->name, token.text, keyword->length) == 0) {
      return keyword;
    }
  }
  return nullptr;
}
