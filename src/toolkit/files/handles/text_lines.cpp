/*
 * Prints arrays of texts, and writes or reads them as the lines of a stream. Narrow and wide texts
 * share the same templates, and overloaded helpers do what differs. Files hold UTF-8 in both
 * cases, so wide texts are converted one line at a time.
 */
#include "toolkit/files/handles/text_lines.h"

#include "platform/plat/text.h"
#include "toolkit/editing/text_arrays.h"
#include "toolkit/editing/trim.h"
#include "toolkit/files/stream.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/console.h"

namespace {

constexpr int32_t kGrowth = 4;

// Index -1 appends, which keeps the lines in the order of the file.
void insertLine(char*** texts, const char* line) { str_xar_insert(texts, -1, line); }
void insertLine(char16_t*** texts, const char* line) {
  wstr_xar_insert(texts, -1, plat::ToUtf16(line).c_str());
}
void freeTexts(char*** texts) { str_xar_free(texts); }
void freeTexts(char16_t*** texts) { wstr_xar_free(texts); }

int32_t writeLine(PF_File_Ptr* stream, const char* text) {
  const int32_t status = pfu_fputs(stream, text);
  return status == PFU_SUCCESS ? pfu_fputc(stream, '\n') : status;
}
int32_t writeLine(PF_File_Ptr* stream, const char16_t* text) {
  return writeLine(stream, plat::ToUtf8(text).c_str());
}

template <class Unit>
int32_t writeLines(PF_File_Ptr* stream, const Unit* const* texts) {
  for (const Unit* text : xar_elements(texts)) {
    const int32_t status = writeLine(stream, text);
    // Stops at the first failure. The lines before it have already been given to the stream.
    if (status != PFU_SUCCESS) return status;
  }
  return PFU_SUCCESS;
}

template <class Unit>
Unit** readLines(PF_File_Ptr* stream) {
  // Holds a line of up to 9,998 bytes with its line feed and the closing zero.
  char line[10000];
  // Starts with an array of no elements, so an empty file gives an empty array, while null means
  // failure.
  Unit** texts = static_cast<Unit**>(xar_alloc(0, sizeof(Unit*), kGrowth));
  int32_t status;
  while ((status = pfu_fgets(stream, line, sizeof(line))) == PFU_SUCCESS) {
    insertLine(&texts, str_cut_newline(line));
  }
  if (status == PFU_END_OF_FILE) {
    // After a final line feed `line` is empty here, so "a\n" gives one text and not two.
    if (*line) insertLine(&texts, line);  // the last line may have no line end
  } else {
    // Drops the lines read so far and leaves `texts` null, which tells the caller of the failure.
    freeTexts(&texts);
  }
  return texts;
}

// Reports a null or broken array as text on stdout, so the printing functions can return before
// they touch an element.
bool isDamaged(btkXar texts) {
  const bool isSound = texts.get() && xar_count_quiet(texts) >= 0;
  if (!isSound) stdout_printf("Bad xarray.\n\n");
  return !isSound;
}

}  // namespace

void str_xar_print(const char* const* texts) {
  if (isDamaged(&texts)) return;
  for (int32_t i = 0; i < xar_count(&texts); i++) msg_printf("%d::%s\n", i, texts[i]);
}
void wstr_xar_print(const char16_t* const* texts, pfa* stream) {
  if (isDamaged(&texts)) return;
  for (int32_t i = 0; i < xar_count(&texts); i++) {
    if (stream) {
      pfa_printf(stream, "%d::%ls\n", i, texts[i]);
    } else {
      msg_printf("%d::%ls\n", i, texts[i]);
    }
  }
}
void wstr_xar_print_msg(const char16_t* const* texts) { wstr_xar_print(texts, nullptr); }

int32_t str_xar_write_lines(PF_File_Ptr* stream, const char* const* texts) {
  return writeLines(stream, texts);
}
int32_t wstr_xar_write_lines(PF_File_Ptr* stream, const char16_t* const* texts) {
  return writeLines(stream, texts);
}
char** str_xar_read_lines(PF_File_Ptr* stream) { return readLines<char>(stream); }
char16_t** wstr_xar_read_lines(PF_File_Ptr* stream) { return readLines<char16_t>(stream); }
