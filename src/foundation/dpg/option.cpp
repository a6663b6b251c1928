#include "foundation/dpg/option.h"

#include <unistd.h>

#include <algorithm>
#include <cassert>
#include <cstring>
#include <string>

#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "platform/plat/find.h"

namespace {

constexpr int kMaxNestedFiles = 20;  // so that a response file that includes itself comes to an end

struct OptionParser {
  char** vector;              // the arguments that dpgOptionNext was first called with
  dpgArgFrame* frame;         // the current source of arguments
  dpgArgFrame* finished;      // finished sources; returned values still point into their texts
  const char* combinedFlags;  // the rest of an argument such as -vq
};
OptionParser parser;

std::string programVariable() {
  std::string program = dpgProgramNameGet();
  dpgStrupr(program.data());
  return "KSTEL_" + program;
}

void enterFrame(dpgArgFrame* frame) {
  frame->previous = parser.frame;
  parser.frame = frame;
}

void leaveFrame() {
  dpgArgFrame* frame = parser.frame;
  parser.frame = frame->previous;
  frame->previous = parser.finished;
  parser.finished = frame;
}

void endParse() {
  while (parser.frame) leaveFrame();
  while (dpgArgFrame* frame = parser.finished) {
    parser.finished = frame->previous;
    dpgArgFrameFree(frame);
  }
  parser = {};
}

dpgArgFrame* newFrame() { return static_cast<dpgArgFrame*>(dpgCalloc(1, sizeof(dpgArgFrame))); }

// Returns a new source of arguments (a frame). It gets a copy of the array `arguments`, because a
// frame frees its array at the end, and this one still belongs to the caller.
dpgArgFrame* commandLineFrame(int count, char** arguments) {
  dpgArgFrame* frame = newFrame();
  frame->arguments = static_cast<char**>(dpgCalloc(static_cast<size_t>(count) + 1, sizeof(char*)));
  std::copy_n(arguments, count, frame->arguments);
  frame->count = count;
  return frame;
}

void startParse(int argumentCount, char** arguments, const char* environmentName) {
  dpgInit();
  while (parser.frame) leaveFrame();
  parser.vector = arguments;
  parser.combinedFlags = nullptr;
  if (argumentCount > 0 && strcmp(dpgProgramNameGet(), "<unknown program>") == 0) {
    dpgProgramNameSet(arguments[0]);
  }
  enterFrame(commandLineFrame(argumentCount, arguments));
  if (dpgArgFrame* environment = dpgOptionsFromEnvironment(environmentName)) {
    enterFrame(environment);
  }
}

const char* nextArgument() {
  dpgArgFrame* frame = parser.frame;
  return frame->index + 1 < frame->count ? frame->arguments[++frame->index] : nullptr;
}

// Continues with the arguments in a response file, a text file that holds further arguments for the
// command line. Returns false after reporting an error.
bool enterResponseFile(const char* path) {
  int depth = 0;
  for (const dpgArgFrame* frame = parser.frame; frame; frame = frame->previous) depth++;
  if (depth > kMaxNestedFiles) {
    dpgError(1002, 1, "Failed to read [%s]\n", path);
    return false;
  }
  dpgArgFrame* frame = dpgArgsReadFile(path);
  if (frame) enterFrame(frame);
  return frame;
}

// For an assertion: returns true when each option in the table has a `code` other than 0, by which
// the program recognises it, and no option begins with the name of an earlier one, which would hide
// it.
[[maybe_unused]] bool isSound(const dpgOption* table) {
  for (const dpgOption* option = table; option->type != DPG_OPTION_END; option++) {
    if (option->code == 0) return false;
    for (const dpgOption* earlier = table; earlier != option; earlier++) {
      const size_t length = strnlen(earlier->name, sizeof earlier->name);
      if (strncmp(option->name, earlier->name, length) == 0) return false;
    }
  }
  return true;
}

// Stores the values of an option in *first and *second. `joined` is the text that follows the
// option's name in the same argument. Returns false after reporting an error when a value is
// missing.
bool takeValues(const dpgOption& option, const char* joined, const char** first,
                const char** second) {
  if (!*joined) joined = nullptr;
  switch (option.type) {
    case DPG_OPTION_FLAG:
      parser.combinedFlags = joined;
      return true;
    case DPG_OPTION_VALUE:
      *first = joined ? joined : nextArgument();
      if (*first) return true;
      dpgError(1003, 1, "String expected joining or after option %s\n", option.name);
      return false;
    case DPG_OPTION_VALUE_OPTIONAL:
      *first = joined ? joined : nextArgument();
      return true;
    case DPG_OPTION_JOINED_OPTIONAL:
      *first = joined;
      return true;
    case DPG_OPTION_NEXT_OPTIONAL:
      *first = nextArgument();
      return true;
    case DPG_OPTION_JOINED:
    case DPG_OPTION_JOINED_AND_NEXT_OPTIONAL:
      if (!joined) {
        dpgError(1004, 1, "String expected joining option %s\n", option.name);
        return false;
      }
      *first = joined;
      if (option.type == DPG_OPTION_JOINED_AND_NEXT_OPTIONAL) *second = nextArgument();
      return true;
    case DPG_OPTION_NEXT:
    case DPG_OPTION_JOINED_OPTIONAL_AND_NEXT: {
      const char* next = nextArgument();
      if (!next) {
        dpgError(1005, 1, "String expected after option %s\n", option.name);
        return false;
      }
      const bool alone = option.type == DPG_OPTION_NEXT;
      *first = alone ? next : joined;
      *second = alone ? nullptr : next;
      return true;
    }
    case DPG_OPTION_JOINED_AND_NEXT:
      *first = joined;
      *second = joined ? nextArgument() : nullptr;
      if (*second) return true;
      dpgError(1006, 1, "String expected joining and after option %s\n", option.name);
      return false;
    case DPG_OPTION_ANY:
      *first = joined ? joined : nextArgument();
      *second = joined ? nextArgument() : nullptr;
      return true;
    default:
      dpgError(1007, 1, "Option %s is an invalid type [%d]\n", option.name, option.type);
      return false;
  }
}

std::string masked(const char* text) {
  char shown[1024];
  dpgPasswordMask(text, shown, sizeof shown);
  return shown;
}

// Finds the option with whose name `text` begins, and stores its values in *first and *second.
// Returns the option's `code`, by which the program recognises it, or -1 after reporting an error.
// An unknown option is an error too, but returns 0 if it comes from the environment variable.
int matchOption(const char* text, const dpgOption* table, const char** first, const char** second) {
  parser.combinedFlags = nullptr;
  for (const dpgOption* option = table; option->type != DPG_OPTION_END; option++) {
    const size_t length = strnlen(option->name, sizeof option->name);
    if (strncmp(text, option->name, length) != 0) continue;
    if (!takeValues(*option, text + length, first, second)) return -1;
    dpgMonitor(dpgModule, DPG_MONITOR_OPTIONS, "Got option %s, Arguments: %s %s\n", option->name,
               masked(*first).c_str(), masked(*second).c_str());
    return option->code;
  }
  if (parser.frame->fromEnvironment) return 0;
  return dpgError(1008, 1, "unrecognised parameter -%s\n", text);
}

void appendName(const std::string& name, char*** files, int* fileCount) {
  const size_t count = static_cast<size_t>(*fileCount);
  *files = static_cast<char**>(dpgRealloc(*files, (count + 2) * sizeof(char*)));
  (*files)[count] = dpgStrdup(name.c_str());
  (*files)[count + 1] = nullptr;
  (*fileCount)++;
  dpgMonitor(dpgModule, DPG_MONITOR_ARGUMENT_FILES, "Got file [%s]\n",
             masked(name.c_str()).c_str());
}

bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

// Reads an escape such as "\n", whose backslash has already been read, and moves *text past it.
// Returns the character for which the escape stands, or -1 when it is incomplete.
int readEscape(const char** text) {
  const char c = *(*text)++;
  switch (c) {
    case '\0':
      (*text)--;
      return -1;
    case 'b':
      return '\b';
    case 'n':
      return '\n';
    case 'r':
      return '\r';
    case 't':
      return '\t';
    case 'x': {
      const int high = dpgHexDigit((*text)[0]);
      const int low = high < 0 ? -1 : dpgHexDigit((*text)[1]);
      if (low < 0) return -1;
      *text += 2;
      return high * 16 + low;
    }
    default:
      return static_cast<unsigned char>(c);
  }
}

}  // namespace

int dpgOptionNext(int argumentCount, char** arguments, const char* environmentName,
                  const dpgOption* table, int* fileCount, char*** files, const char** firstValue,
                  const char** secondValue) {
  if (!arguments) {
    endParse();
    return 0;
  }
  if (arguments != parser.vector) {
    assert(isSound(table));
    startParse(argumentCount, arguments, environmentName);
    *files = static_cast<char**>(dpgCalloc(1, sizeof(char*)));
    *fileCount = 0;
  }
  *firstValue = nullptr;
  *secondValue = nullptr;
  while (parser.frame) {
    int code = 0;
    if (parser.combinedFlags) {
      code = matchOption(parser.combinedFlags, table, firstValue, secondValue);
    } else if (const char* argument = nextArgument(); !argument) {
      leaveFrame();
    } else if (parser.frame->onlyFiles || (*argument != '-' && *argument != '@')) {
      if (!parser.frame->fromEnvironment) {
        const dpgOwned<char> pattern(dpgStrdup(argument));
        dpgArgsAddFile(pattern.get(), files, fileCount);
      }
    } else if (*argument == '@') {
      if (!enterResponseFile(argument + 1)) return -1;
    } else if (argument[1] == '-') {
      parser.frame->onlyFiles = true;
    } else {
      code = matchOption(argument + 1, table, firstValue, secondValue);
    }
    if (code != 0) return code;
  }
  return 0;
}

void dpgArgsAddFile(char* pattern, char*** files, int* fileCount) {
  dpgFileNameToSlashes(pattern);
  // Only search the folder if the pattern has '*' or '?'. For a complete name, a search would also
  // find names that differ in case.
  if (strpbrk(pattern, "*?")) {
    const std::string whole = pattern;
    const std::string directory = whole.substr(0, whole.rfind('/') + 1);
    const auto found = plat::Find(pattern);
    for (const plat::FoundFile& file : found) appendName(directory + file.name, files, fileCount);
    if (!found.empty()) return;
  }
  appendName(pattern, files, fileCount);
}

void dpgArgsFree(int count, char** list) {
  for (int i = 0; list && i < count; i++) free(list[i]);
  free(list);
}

int dpgArgsTokenize(char* text, int count, char*** vector) {
  if (!*vector && count == 0) count = 1;
  const auto grow = [&](size_t entries) {
    const bool isNew = !*vector;
    *vector = static_cast<char**>(dpgRealloc(*vector, entries * sizeof(char*)));
    if (isNew) (*vector)[0] = nullptr;
  };
  grow(static_cast<size_t>(count) + 1);
  while (true) {
    while (dpgIsSpace(*text)) text++;
    if (!*text) break;
    const bool quoted = *text == '"';
    if (quoted) text++;
    grow(static_cast<size_t>(count) + 2);
    (*vector)[count++] = text;
    char* end = text;  // end of the word, which gets shorter when quotes are removed
    while (*text && (quoted ? *text != '"' : !dpgIsSpace(*text))) {
      if (quoted && *text == '\\' && text[1]) text++;
      *end++ = *text++;
    }
    if (*text) text++;
    *end = '\0';
  }
  (*vector)[count] = nullptr;
  return count;
}

dpgArgFrame* dpgArgsReadFile(const char* path) {
  if (dpgAccess(path, R_OK) != 0) {
    dpgError(1001, 1, "Failed to open [%s] for reading\n", path);
    return nullptr;
  }
  char* text = dpgFileReadContents(path, 0);
  if (!text) {
    dpgError(1002, 1, "Failed to read [%s]\n", path);
    return nullptr;
  }
  constexpr char kByteOrderMark[] = "\xEF\xBB\xBF";  // some editors begin a text with it
  const bool hasMark = strncmp(text, kByteOrderMark, strlen(kByteOrderMark)) == 0;
  dpgArgFrame* frame = newFrame();
  frame->texts[0] = text;
  frame->count =
      dpgArgsTokenize(text + (hasMark ? strlen(kByteOrderMark) : 0), 0, &frame->arguments);
  return frame;
}

dpgArgFrame* dpgOptionsFromEnvironment(const char* variableName) {
  dpgArgFrame* frame = newFrame();
  frame->texts[0] = dpgStrdup(dpgGetenv(variableName));
  frame->texts[1] = dpgStrdup(dpgGetenv(programVariable().c_str()));
  for (char* text : frame->texts) {
    if (text) frame->count = dpgArgsTokenize(text, frame->count, &frame->arguments);
  }
  frame->fromEnvironment = true;
  if (frame->arguments) return frame;
  dpgArgFrameFree(frame);
  return nullptr;
}

void dpgArgFrameFree(dpgArgFrame* frame) {
  if (!frame) return;
  for (char* text : frame->texts) free(text);
  free(frame->arguments);
  free(frame);
}

void dpgOptionsEnvironmentClear(const char* variableName) {
  if (dpgGetenv(variableName)) dpgPutenv((std::string(variableName) + "=").c_str());
  const std::string variable = programVariable();
  if (dpgGetenv(variable.c_str())) dpgPutenv((variable + "=").c_str());
}

int dpgTokenNext(const char** cursor, char terminator, char* output) {
  const char*& text = *cursor;
  while (isBlank(*text)) text++;
  if (!*text) return 0;
  const char quote = *text == '\'' || *text == '"' ? *text++ : '\0';
  while (*text && (quote ? *text != quote : *text != terminator && !isBlank(*text))) {
    int c = static_cast<unsigned char>(*text++);
    if (c == '\\') c = readEscape(&text);
    if (c < 0) return -1;
    *output++ = static_cast<char>(c);
  }
  *output = '\0';
  if (quote && !*text) return -1;
  if (quote) text++;
  while (isBlank(*text) && *text != terminator) text++;
  if (!*text) return 1;
  return *text++ == terminator ? 1 : -1;
}

int dpgKeyValueListParse(const char* text, char*** keys, char*** values, char separator) {
  *keys = nullptr;
  *values = nullptr;
  int count = 0;
  const char* cursor = text ? text : "";
  std::string key(strlen(cursor) + 1, '\0');
  std::string value = key;
  while (true) {
    const int status = dpgTokenNext(&cursor, '=', key.data());
    if (status == 0) return count;
    if (status < 0 || dpgTokenNext(&cursor, separator, value.data()) != 1) break;
    const size_t bytes = (static_cast<size_t>(count) + 1) * sizeof(char*);
    *keys = static_cast<char**>(dpgRealloc(*keys, bytes));
    *values = static_cast<char**>(dpgRealloc(*values, bytes));
    (*keys)[count] = dpgStrdup(key.c_str());
    (*values)[count++] = dpgStrdup(value.c_str());
  }
  dpgArgsFree(count, *keys);
  dpgArgsFree(count, *values);
  *keys = *values = nullptr;
  return -1;
}
