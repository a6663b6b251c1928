/*
 * Checks the printed form of text arrays and their way through a file and back. Captured output is
 * compared as a whole, so the order of the printing calls counts. The file test writes narrow and
 * wide texts to one stream, then reads all of them back in both widths.
 */
#include "toolkit/files/handles/text_lines.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/plat/test_folder.h"
#include "toolkit/editing/text_arrays.h"
#include "toolkit/files/stream.h"
#include "toolkit/memory/array.h"

TEST(TextLines, ArePrinted) {
  char** words = str_xar_from_words("a b");
  const std::string longText(2000, 'x');
  char16_t** wide = wstr_xar_from_words((longText + " \u00E9").c_str());
  testing::internal::CaptureStdout();
  str_xar_print(words);
  // Flushed before the next call prints through another stream, or the two outputs could change
  // places.
  fflush(stdout);
  wstr_xar_print(wide, pfa_stdout());
  pfa_flush(pfa_stdout());
  wstr_xar_print_msg(nullptr);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "0::a\n1::b\n0::" + longText + "\n1::\u00E9\nBad xarray.\n\n");
  str_xar_free(&words);
  wstr_xar_free(&wide);
}

TEST(TextLines, AreLinesOfFiles) {
  const TestFolder folder;
  std::string path = folder.path + "lines";
  char** words = str_xar_from_words("a \u00E9");
  char16_t** wide = wstr_xar_from_words("c");
  PF_File_Ptr* stream;
  ASSERT_EQ(pfu_fopen(path.data(), PFU_WRITE, PFU_TEXT, 0, &stream), PFU_SUCCESS);
  EXPECT_EQ(str_xar_write_lines(stream, words), PFU_SUCCESS);
  EXPECT_EQ(wstr_xar_write_lines(stream, wide), PFU_SUCCESS);
  // Has no line end, yet must come back as the fourth line.
  EXPECT_EQ(pfu_fputs(stream, "last"), PFU_SUCCESS);
  pfu_fclose(&stream);
  EXPECT_EQ(folder.read("lines"), "a\r\n\u00E9\r\nc\r\nlast");
  str_xar_free(&words);
  wstr_xar_free(&wide);

  pfu_fopen(path.data(), PFU_READ, PFU_TEXT, 0, &stream);
  words = str_xar_read_lines(stream);
  ASSERT_EQ(xar_count(&words), 4);
  EXPECT_STREQ(words[1], "\u00E9");
  EXPECT_STREQ(words[3], "last");
  str_xar_free(&words);
  pfu_fclose(&stream);
  // Opened again, because the first reading went to the end of the file.
  pfu_fopen(path.data(), PFU_READ, PFU_TEXT, 0, &stream);
  wide = wstr_xar_read_lines(stream);
  EXPECT_EQ(xar_count(&wide), 4);
  EXPECT_EQ(std::u16string(wide[3]), u"last");
  wstr_xar_free(&wide);
  pfu_fclose(&stream);

  // The line "a" is read well, but the second is longer than the line buffer, so the result is
  // null and not a shorter array.
  folder.write("lines", "a\n" + std::string(10000, 'x') + "\n");
  pfu_fopen(path.data(), PFU_READ, PFU_TEXT, 0, &stream);
  EXPECT_EQ(str_xar_read_lines(stream), nullptr);
  pfu_fclose(&stream);
}
