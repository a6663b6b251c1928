// For tests: a locale in which one half is written "0,5". Small installations don't have any.
#pragma once

#include <string>

#include "platform/plat/test_folder.h"

// Creates the locale "comma" in `folder`. Returns the environment variables that make a program use
// it. To use it in the test's own process, set LOCPATH to the folder before calling setlocale.
inline std::string writeCommaLocale(const TestFolder& folder) {
  // The contents of a locale file of the C library: an identifying number, the number of texts, the
  // offset of each text, and the texts.
  constexpr char kNumeric[] =
      "\x14\x11\x03\x20\x06\0\0\0"
      "\x20\0\0\0\x22\0\0\0\x24\0\0\0\x28\0\0\0\x2C\0\0\0\x30\0\0\0"
      ",\0.\0"        // decimal point, separator of thousands
      "\x03\x03\0\0"  // digits in a group
      ",\0\0\0.\0\0\0"
      "UTF-8";
  folder.write("comma/LC_NUMERIC", std::string(kNumeric, sizeof kNumeric));
  // The C library itself leaks a few bytes when LOCPATH is set.
  return "ASAN_OPTIONS=detect_leaks=0 LC_ALL= LC_NUMERIC=comma LOCPATH=" + folder.path;
}
