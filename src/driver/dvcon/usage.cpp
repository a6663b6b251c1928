// Prints the usage text and the version of the program, and asks questions of the user or the
// parent process.

#include <unistd.h>

#include <cstdio>
#include <string>

#include "driver/dvcon/options.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"

namespace {

constexpr char kNotice[] = "Models are read through their host application.";

// When a line of the usage text is printed: always, only in the extended help, only if the program
// has options for the output's name, or only if it can hide components (option "filtercompxml").
enum Shown { ALWAYS, EXTENDED, WITH_OUTPUT, WITH_FILTER };

// One entry of the help and the condition for printing it. The text is a string literal, so
// nothing has to be freed.
struct UsageLine {
  Shown shown;
  const char* text;
};

// Printed from top to bottom, so the order here is the order on the screen. An entry may span two
// lines, which then appear or vanish together. The table is only text: a new entry changes the
// help, not the options that are accepted.
const UsageLine usageLines[] = {
    {ALWAYS, "where options can be:-\n"},
    {ALWAYS, "  @<file>    : Read options from the response file <file>\n"},
    {ALWAYS, "  -?, -h     : For basic help page\n"},
    {EXTENDED, "  -CP        : Use piped communication to server\n"},
    {EXTENDED, "  -CS<host> <socket>\n             : Use socket communication to server\n"},
    {EXTENDED, "  -DA <alias>\n             : Define the worker alias name\n"},
    {EXTENDED, "  -De<variable> <value>\n             : Define an environment variable\n"},
    {EXTENDED, "  -Dr<variable> <value>\n             : Define a recipe variable\n"},
    {EXTENDED, "  -ED        : Set environment to kvconvert mode\n"},
    {EXTENDED, "  -EP        : Set environment to publish mode\n"},
    {EXTENDED, "  -EW <type> : Set environment to worker mode\n"},
    {EXTENDED, "  -I         : Identify executable version\n"},
    {ALWAYS, "  -d<depth>  : Set the conversion file depth\n"},
    {ALWAYS, "  -H         : For extended help page\n"},
    {ALWAYS, "  -qavconnect: Enable QAV.Connect orientated conversion\n"},
    {ALWAYS, "  -mockup    : Enable Vantle orientated conversion\n"},
    {WITH_OUTPUT, "  -o<name>   : Set output file basename\n"},
    {WITH_OUTPUT, "  -p<name>   : Set output base path\n"},
    {ALWAYS, "  -j<name>   : Get job from <name>\n"},
    {ALWAYS, "  -jzip <name>\n             : Get job from the archive <name>, with its models\n"},
    {ALWAYS, "  -r<name>   : Set recipe file to <name>\n"},
    {ALWAYS, "  -a<file>   : Package additional <file> with output\n"},
    {ALWAYS, "  -attrxml<name> : Add extra attributes to components from <name>\n"},
    {WITH_FILTER,
     "  -filtercompxml<name> : filter components from <name>, depending on visibility for self and "
     "childs\n"},
    {ALWAYS, "  -vc        : Disable all console print-out\n"},
    {ALWAYS, "  -vc1       : Redirect all console print-out to stdout\n"},
    {ALWAYS, "  -vc2       : Redirect all console print-out to stderr (default)\n"},
    {ALWAYS,
     "  -ve[n]     : Increment or set (if [n] is given) the error reporting level,\n"
     "               -ve0 disables all error reporting, default 1\n"},
    {ALWAYS, "  -vL<file>  : Append all printed output to <file>\n"},
    {ALWAYS, "  -vl<file>  : Write all printed output to <file> as well\n"},
    {EXTENDED,
     "  -vm[module] <flag>\n"
     "             : Enable monitor logging for the main program or given module\n"},
    {ALWAYS, "  -vn<file>  : Write all printed output to new log file <file>_#.log as well\n"},
    {ALWAYS, "  -vp<n>     : Set the process verbosity flag\n"},
    {ALWAYS, "  -vs        : Begin a new log file <file>_#.log for each job\n"},
    {EXTENDED, "  -vT        : Give the process run-time stamp with all print outs\n"},
    {ALWAYS, "  -vt        : Give the current date/time stamp with all print outs\n"},
    {ALWAYS, "  -vw[n]     : Increment or set the warning reporting level, see -ve\n"},
    {ALWAYS, "\nFiles cannot be given from stdin\n\n"},
};

bool isShown(Shown shown, bool extended) {
  switch (shown) {
    case EXTENDED:
      return extended;
    case WITH_OUTPUT:
      // Only the lowest four bits count: flags of 0x12 give 2 and show the line, flags of 0x30
      // give 0 and hide it.
      return (dvconFlagsGet() & 0xF) != 0;
    case WITH_FILTER:
      return dvconOptionExists(DVCON_OPTION_FILTER);
    default:
      return true;
  }
}

// Has to run before the first print, or the start of the text would go to another console than the
// rest. A choice that was made earlier is kept.
void chooseConsole() {
  if (!dvconRunState.consoleChosen) dpgMessageSetConsole(DPG_CONSOLE_OUTPUT);
}

void ask(const std::string& question) {
  dvconChildWrite(question.c_str(), static_cast<int>(question.size()));
}

// Reads a single byte directly from the descriptor, without the buffer of stdin, and returns it in
// lower case. The result is -1 at the end of the input or after an error.
int readAnswer() {
  char key;
  // The cast passes the byte 0xFF on as 255; as a signed char it would be -1, which here means
  // that there is no answer.
  return read(STDIN_FILENO, &key, 1) == 1 ? dpgToLower(static_cast<unsigned char>(key)) : -1;
}

}  // namespace

void dvconBannerPrint() {
  dpgPrint("%s - Version : %s x64_linux\n", dpgProgramNameGet(), dvconVersionGet());
  // Printed through "%s", so that a percent sign in the banner isn't taken for a format.
  if (dvconProgramState.banner) dpgPrint("%s", dvconProgramState.banner);
  dpgPrint("%s\n\n", kNotice);
}

void dvconVersionPrint() {
  chooseConsole();
  dvconBannerPrint();
  for (int32_t i = DPG_MONITOR_FIRST_LIBRARY; i < dpgMonitorModuleCount(); i++) {
    const dpgMonitorModule* module = dpgMonitorModuleGet(i);
    // Names are right-aligned in nine columns, so "dfu" gets six spaces in front. Description and
    // version may be null and are replaced by empty strings, because printing null with "%s" is
    // undefined.
    dpgPrint("%9s - %s.%s%s\n", module->name, module->description ? module->description : "",
             module->version ? " Version : " : "", module->version ? module->version : "");
  }
  dvconRunStop();
}

void dvconUsage(bool extended) {
  chooseConsole();
  // The recipe is only needed for the mask of its adapter. Without a recipe or a mask, the line
  // with the input files is left out and the rest is printed as usual. It is closed after the last
  // use of the mask.
  drcpFile* recipe = dvconRecipeLoad();
  dvconBannerPrint();
  if (dvconProgramState.description) dpgPrint("%s", dvconProgramState.description);
  const char* mask = recipe ? drcpFileGetString(recipe->adapter, "mask", nullptr) : nullptr;
  if (mask) dpgPrint("\nFiles in:  %s\n", mask);
  dpgPrint("\nCommand Line : %s [options] <files>\n\n", dpgProgramNameGet());
  for (const UsageLine& line : usageLines) {
    if (isShown(line.shown, extended)) dpgPrintString(line.text);
  }
  if (recipe) drcpFileClose(recipe);
  dvconRunStop();
}

// Asks whether to flip a section. With 90 kept and 10 flipped triangles, the question speaks of
// 100 triangles, 10 flipped. Only 'y' and 'q' in either case have a meaning of their own; another
// key, or the end of the input, counts as no.
int dvconFlipPrompt(int32_t keptTriangles, int32_t flippedTriangles) {
  std::string question = "\nSection with " + std::to_string(keptTriangles + flippedTriangles) +
                         " triangles, " + std::to_string(flippedTriangles) +
                         " flipped. Flip (y/n/q) ? ";
  // The octal escape ends before the F, which is no octal digit. So a parent process receives the
  // byte 1, the letter F and a line feed after the question.
  if (dvconRunState.runMode == DVF_RUN_CHILD) question += "\1F\n";
  ask(question);
  const int answer = readAnswer();
  return answer == 'y' ? DVCON_FLIP_YES : answer == 'q' ? DVCON_FLIP_QUIT : DVCON_FLIP_NO;
}

// Returns 1 to quit and 0 to continue. At a console one key decides, and everything but 'q'
// continues, even the end of the input. A parent process gets a short request instead and must
// answer explicitly.
int dvconPausePrompt(const char* text) {
  if (dvconRunState.runMode != DVF_RUN_CHILD) {
    ask("\n'q' to quit" + std::string(text) + ", Enter to continue : ");
    return readAnswer() == 'q' ? 1 : 0;
  }
  ask("\1Q\n");
  while (true) {
    const int answer = readAnswer();
    if (answer == 'c') return 0;
    // Other bytes, such as a line feed after an earlier answer, are skipped. The end of the input
    // must count as quitting, or this loop would never end once the parent is gone.
    if (answer == 'q' || answer < 0) return 1;
  }
}
