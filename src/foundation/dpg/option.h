// Options from the environment, the command line and response files ("@file"), and two functions
// that split texts of a configuration.
#pragma once

#include <cstdint>

// Says where an option of the command line gets its values: "joined" is the text after the name in
// the same argument (-ofile), "next" is the following argument (-o file).
enum dpgOptionType : int32_t {
  DPG_OPTION_END = 0,              // ends a table
  DPG_OPTION_FLAG = 1,             // no value; more flags may follow in the same argument: -vq
  DPG_OPTION_VALUE = 2,            // joined or next
  DPG_OPTION_VALUE_OPTIONAL = 3,   // joined, else next; the value may be missing
  DPG_OPTION_JOINED_OPTIONAL = 4,  // joined if there is one
  DPG_OPTION_NEXT_OPTIONAL = 5,    // next if there is one
  DPG_OPTION_JOINED = 6,
  DPG_OPTION_JOINED_AND_NEXT_OPTIONAL = 7,  // joined, and next if there is one
  DPG_OPTION_NEXT = 8,
  DPG_OPTION_JOINED_OPTIONAL_AND_NEXT = 9,
  DPG_OPTION_JOINED_AND_NEXT = 10,
  DPG_OPTION_ANY = 11,  // joined, next or both
};

// An option that a program accepts. In a table of options, the first entry whose name begins the
// argument is taken. So "output" must come before "out", which would otherwise hide it.
struct dpgOption {
  char name[16];  // without the '-'
  dpgOptionType type;
  int32_t code;  // returned by dpgOptionNext; must not be 0
};

// Returns the `code` that the table gives to the next option, 0 at the end, or -1 after reporting
// an error. Call it repeatedly with the same arguments; entry 0 is the program. Options also come
// from the environment variable `environmentName`. Arguments that aren't options are added to
// `files`, a list that ends with null and is released with dpgArgsFree. The values are null when
// the option has none, and stay valid until a call with null `arguments`, which ends the parse.
int dpgOptionNext(int argumentCount, char** arguments, const char* environmentName,
                  const dpgOption* table, int* fileCount, char*** files, const char** firstValue,
                  const char** secondValue);

// Adds the names of all files that match the wildcard `pattern` to the list `files`. When no file
// matches, adds `pattern` itself.
void dpgArgsAddFile(char* pattern, char*** files, int* fileCount);
void dpgArgsFree(int count, char** list);

// Splits `text` into words, by writing zeros into it, and adds pointers to the words to the array
// `vector`. `count` is the number of entries that the array already has; in a new one, entry 0
// stays null, for the program's name. Returns the new count. The caller releases the array with
// free().
int dpgArgsTokenize(char* text, int count, char*** vector);

// A source of arguments: the command line, an environment variable or a response file. A response
// file is read in the middle of another source, which continues afterwards.
struct dpgArgFrame {
  dpgArgFrame* previous;
  char** arguments;  // entry 0 is the program's name or null
  int32_t count;
  int32_t index;         // of the last argument that was read
  bool fromEnvironment;  // ignore unknown options and file names
  bool onlyFiles;        // after "--"
  char* texts[2];        // owned by the frame; `arguments` point into these texts
};
dpgArgFrame* dpgArgsReadFile(const char* path);                    // null after reporting an error
dpgArgFrame* dpgOptionsFromEnvironment(const char* variableName);  // null if the variable is unset
void dpgArgFrameFree(dpgArgFrame* frame);                          // `previous` isn't freed

// Removes the given environment variable and KSTEL_PROGRAM, which hold options of this program.
// Programs that are started later would otherwise use them, too.
void dpgOptionsEnvironmentClear(const char* variableName);

// Reads the next word at *cursor into `output` and moves *cursor past it. A word ends at
// `terminator` or white space; quotes and backslashes work as in C. Returns 1, 0 at the end of the
// text, or -1 for a syntax error. `output` must have room for the rest of the text.
int dpgTokenNext(const char** cursor, char terminator, char* output);

// Splits a text such as "a=b, 'c d'=e" into two arrays of new texts. Returns the number of pairs,
// or -1 for a syntax error.
int dpgKeyValueListParse(const char* text, char*** keys, char*** values, char separator);
