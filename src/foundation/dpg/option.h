// Options from the environment, the command line and response files ("@file"), and two functions
// that split texts of a configuration.
#pragma once

#include <cstdint>

// Where an option gets its values: "joined" is the text after the name in the same argument, "next"
// is the following argument.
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

// An entry of a table of options. The first entry whose name begins the argument is taken, so a
// longer name must come before names with which it begins.
struct dpgOption {
  char name[16];  // without the '-'
  dpgOptionType type;
  int32_t code;  // returned by dpgOptionNext; must not be 0
};

// Returns the code of the next option, 0 at the end, or -1 after reporting an error. Call it
// repeatedly with the same arguments; entry 0 is the program. Arguments that aren't options
// are added to `files`, a list that ends with null and is released with dpgArgsFree. The
// values are null when the option has none, and stay valid until a call with null `arguments`,
// which ends the parse.
int dpgOptionNext(int argumentCount, char** arguments, const char* environmentName,
                  const dpgOption* table, int* fileCount, char*** files, const char** firstValue,
                  const char** secondValue);

// Adds all file names that match `pattern`, or `pattern` itself when there are none.
void dpgArgsAddFile(char* pattern, char*** files, int* fileCount);
void dpgArgsFree(int count, char** list);

// Splits `text` into words, which are added to `vector` and point into `text`. In a new vector,
// entry 0 stays null, for the program's name. Returns the new count.
int dpgArgsTokenize(char* text, int count, char*** vector);

// A source of arguments. A response file is read in the middle of another source, which
// continues afterwards.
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

// Removes the given variable and KSTEL_PROGRAM, so that programs that are started don't
// use the same options.
void dpgOptionsEnvironmentClear(const char* variableName);

// Reads the next word at *cursor, which ends at `terminator` or white space. Quotes and backslashes
// work as in C. Returns 1, 0 at the end of the text, or -1 for a syntax error. `output` must have
// room for the rest of the text.
int dpgTokenNext(const char** cursor, char terminator, char* output);

// Splits a text such as "a=b, 'c d'=e" into two arrays of new texts. Returns the number of pairs,
// or -1 for a syntax error.
int dpgKeyValueListParse(const char* text, char*** keys, char*** values, char separator);
