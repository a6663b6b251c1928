// A stand-in for the CAD program that the plug-in extends: loads the plug-in, serves it models from
// JSON files, and runs its macros until it has nothing left to do.

#include <clocale>
#include <cstdio>
#include <cstring>
#include <locale>
#include <stdexcept>
#include <string>

#include "host/standin/functions.h"
#include "host/standin/plugin.h"
#include "host/standin/session.h"
#include "host/standin/trace.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "platform/plat/standard_streams.h"

namespace {

const char kUsage[] = R"(usage: host PLUGIN [--models DIR] [--trace FILE]

Loads the plug-in library PLUGIN, hands it the host's functions, runs the macros that it leaves, and
unloads it.

  --models DIR   the first working directory, where models are looked for; "host.json" in it holds the
                 session's settings (default: the current directory)
  --trace FILE   write each call of the plug-in, with its arguments and its answer

KSTEL_HOME names the plug-in's installation, with its "text" directory. KSTELTARNBATCHFILE names the
argument file with its jobs.

Exit status: 0 when the plug-in reported that every job succeeded, 1 when not, 2 for a wrong command line.
)";

struct Options {
  std::string plugin;
  std::string models = ".";
  std::string trace;
};

// An option name takes the argument after it as its value, and the first argument that is no
// option name becomes the plug-in. A second one finds no free place and makes the command line
// wrong. With "p --models m", i = 1 fills `plugin`, i = 2 selects `models`, and the step to i = 3
// stores "m". When an option is repeated, its last value counts.
bool readOptions(int count, char** arguments, Options* options) {
  for (int i = 1; i < count; i++) {
    std::string argument = arguments[i];
    std::string* value = argument == "--models"    ? &options->models
                         : argument == "--trace"   ? &options->trace
                         : options->plugin.empty() ? &options->plugin
                                                   : nullptr;
    bool isPlugin = value == &options->plugin;
    // While `plugin` is still empty, a misspelt option lands in its place, so a leading "-" is
    // refused there.
    if (!value || (isPlugin && argument.starts_with("-"))) return false;
    // Moves on to the option's value, and fails when the option is the last argument.
    if (!isPlugin && ++i == count) return false;
    *value = arguments[i];
  }
  return !options->plugin.empty();
}

void openSession(const Options& options) {
  // Ends in a slash, so that a file name can be appended directly, as for "host.json" below.
  host::session.directory = plat::ExistingPath(options.models) + "/";
  if (!plat::IsDirectory(options.models.c_str())) {
    throw std::runtime_error(options.models + ": no such directory");
  }
  std::string settings = host::session.directory + "host.json";
  if (plat::Exists(settings.c_str())) host::readSession(settings);
  if (options.trace.empty()) return;
  host::trace::file = plat::Fopen(options.trace.c_str(), "w");
  if (!host::trace::file) throw std::runtime_error(options.trace + ": can't be written");
}

int run(const Options& options) {
  openSession(options);
  bool isGood = host::runPlugin(options.plugin);
  // Printed after good and bad runs alike, without effect on the exit status. An exception from
  // the lines above skips it.
  fputs(host::reportFunctions().c_str(), stderr);
  return isGood ? 0 : 1;
}

}  // namespace

int main(int count, char** arguments) {
  plat::OpenMissingStreams();
  // Takes over the user's locale, as large applications do: a plug-in has to cope with a decimal
  // comma.
  if (setlocale(LC_ALL, "")) std::locale::global(std::locale(""));
  Options options;
  // Counts only as the sole argument. Next to others, "--help" is a wrong command line and gives
  // status 2.
  if (count == 2 && strcmp(arguments[1], "--help") == 0) {
    fputs(kUsage, stdout);
    return 0;
  }
  if (!readOptions(count, arguments, &options)) {
    fputs(kUsage, stderr);
    return 2;
  }
  // A failed start, such as a missing model directory, ends with 1 like a failed job, since 2 is
  // kept for the command line.
  try {
    return run(options);
  } catch (const std::exception& e) {
    fprintf(stderr, "host: %s\n", e.what());
    return 1;
  }
}
