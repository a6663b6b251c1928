// Options from the environment, the command line and "@" response files; and two small scanners for
// texts of a configuration.
#pragma once

#include <cstdint>

// Where an option's values come from: "joined" is the text behind the name in the same argument,
// "next" the argument that follows.
enum dpgOptionType : int32_t {
  DPG_OPTION_END = 0,              // ends a table
  DPG_OPTION_FLAG = 1,             // no value; further flags may be joined: -vq
  DPG_OPTION_VALUE = 2,            // joined or next
  DPG_OPTION_VALUE_OPTIONAL = 3,   // joined, or next when there is one
  DPG_OPTION_JOINED_OPTIONAL = 4,  // joined, if any
  DPG_OPTION_NEXT_OPTIONAL = 5,    // next, if any
  DPG_OPTION_JOINED = 6,
  DPG_OPTION_JOINED_AND_NEXT_OPTIONAL = 7,  // joined; next when there is one
  DPG_OPTION_NEXT = 8,
  DPG_OPTION_JOINED_OPTIONAL_AND_NEXT = 9,
  DPG_OPTION_JOINED_AND_NEXT = 10,
  DPG_OPTION_ANY = 11,  // joined and next when joined, else next, if any
};

// The first entry whose name begins the argument wins: longer names come before their beginnings.
struct dpgOption {
  char name[16];  // without the '-'
  dpgOptionType type;
  int32_t code;  // not 0
};

// The code of the next option; 0 at the end, -1 on an error (reported). Call it again with the same
// vector; entry 0 is the program. Arguments that are no options are collected in `files`, a list
// that ends with null and is released with dpgArgsFree. The values are null when absent and stay
// valid until the call with a null vector, which ends the parse.
int dpgOptionNext(int argumentCount, char** arguments, const char* environmentName,
                  const dpgOption* table, int* fileCount, char*** files, const char** firstValue,
                  const char** secondValue);

// Adds the names that match `pattern`, or the pattern itself when none does.
void dpgArgsAddFile(char* pattern, char*** files, int* fileCount);
void dpgArgsFree(int count, char** list);

// Splits `text` in place and appends the tokens, which point into it. A new vector has an empty
// slot 0 for the program name. Returns the new count.
int dpgArgsTokenize(char* text, int count, char*** vector);

// One source of arguments. Frames nest: a response file is read in the middle of another source.
struct dpgArgFrame {
  dpgArgFrame* previous;
  char** arguments;  // entry 0 is the program or null
  int32_t count;
  int32_t index;         // the argument taken last
  bool fromEnvironment;  // unknown options and file names are ignored
  bool onlyFiles;        // after "--"
  char* texts[2];        // owned; the arguments point into them
};
dpgArgFrame* dpgArgsReadFile(const char* path);                    // null on failure (reported)
dpgArgFrame* dpgOptionsFromEnvironment(const char* variableName);  // null when nothing is set
void dpgArgFrameFree(dpgArgFrame* frame);                          // not the frames before it

// Removes the named variable and KSTEL_PROGRAM, so that child programs don't inherit the options.
void dpgOptionsEnvironmentClear(const char* variableName);

// The next token of *cursor, up to `terminator` or white space; quotes and backslashes as in C.
// 1 for a token, 0 at the end, -1 for a syntax error. `output` has room for the rest of the text.
int dpgTokenNext(const char** cursor, char terminator, char* output);

// "a=b, 'c d'=e" into two arrays of new texts. Returns the number of pairs, -1 for a syntax error.
int dpgKeyValueListParse(const char* text, char*** keys, char*** values, char separator);
