#include "converter/entry/commands.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

#include "converter/client/client.h"
#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/job.h"
#include "converter/entry/load.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/session.h"
#include "converter/entry/start.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/options.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/settings.h"
#include "driver/dvcon/start.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/option.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"

namespace {

constexpr char kProgram[] = "tarn2ks";
constexpr char16_t kMessageFile[] = u"tarn2ks.txt";

// With a button of the host, a user can publish the current model, which means to convert it. This
// is what the user has chosen for the next time. If a text is empty, the default is used.
struct {
  std::string recipeName;
  std::string outputSpec;  // a folder, or a repository location (foundation/dpg/filename.h)
} chosen;

// ---- Talking to the user

// Shows the user the text that the message file contains under the name `key`. "%0s" in the text is
// replaced by `value`.
void show(const char* key, const char* value) { ZemMessageDisplay(kMessageFile, key, value); }
void show(const char* key) { ZemMessageDisplay(kMessageFile, key, get_message_dir()); }

// Reads a line of at most `capacity` characters that the user types. Returns nothing if the user
// cancels.
std::optional<std::string> readLine(size_t capacity) {
  std::u16string line(capacity + 1, 0);
  if (ZemMessageStringRead(static_cast<int>(line.size()), line.data()) != 0) return std::nullopt;
  return dtarnNarrow(line.c_str());
}

constexpr size_t kNameCapacity = 2544;

std::optional<std::string> ask(const char* key, const std::string& current) {
  show(key, current.c_str());
  return readLine(kNameCapacity);
}

struct RecipeCloser {
  void operator()(drcpFile* recipe) const { drcpFileClose(recipe); }
};
using Recipe = std::unique_ptr<drcpFile, RecipeCloser>;

Recipe openRecipe(const std::string& name) {
  return Recipe(drcpFileOpen(kProgram, dpgNullIfEmpty(name)));
}

// ---- Commands

int dtarnRecipeFileCommand(int, void*) {
  const std::string& current = chosen.recipeName;
  while (const auto name =
             ask("USER Enter recipe file name [%0s] : ", current.empty() ? "<default>" : current)) {
    if (name->empty()) break;  // keeps the current one
    if (openRecipe(*name)) {
      chosen.recipeName = *name;
      break;
    }
    show("ERROR ERROR: Unable to find recipe [%0s]", name->c_str());
  }
  return 0;
}

struct Repository {
  std::string path, database, project, version, description;
};

// Finds out where the next publish will write its output. Returns true and fills `current` if that
// is a repository, which keeps each result in a new folder of a project. Returns false if it is an
// ordinary folder, which is then in `current->path`.
bool readOutputSpec(const dregNode* recipe, Repository* current) {
  if (!chosen.outputSpec.empty()) {
    char *path, *database, *project, *version, *description;
    const int parsed = dpgRepositoryNameParse(chosen.outputSpec.c_str(), &path, &database, &project,
                                              &version, &description);
    *current = {dpgEmptyIfNull(path), dpgEmptyIfNull(database), dpgEmptyIfNull(project),
                dpgEmptyIfNull(version), dpgEmptyIfNull(description)};
    for (char* text : {path, database, project, version, description}) free(text);
    if (parsed != 1) current->path = chosen.outputSpec;
    return parsed == 1;
  }
  if (drcpFileGetInteger(recipe, "repositoryUse", 0) == 0) {
    current->path = drcpFileGetString(recipe, "outPath", "");
    return false;
  }
  *current = {drcpFileGetString(recipe, "repositoryPath", ""),
              drcpFileGetString(recipe, "repositoryDB", ""),
              drcpFileGetString(recipe, "repositoryProject", ""),
              drcpFileGetString(recipe, "repositoryVersion", ""),
              drcpFileGetString(recipe, "repositoryDescription", "")};
  return true;
}

void chooseRepository(Repository repository) {
  const struct {
    std::string Repository::*part;
    const char* prompt;
    const char* missing;  // null if the value may be empty
  } parts[] = {
      {&Repository::path,
       "USER Enter repository path [%0s] : ", "ERROR ERROR: Repository path must be given"},
      {&Repository::database,
       "USER Enter repository DB [%0s] : ", "ERROR ERROR: Repository database must be given"},
      {&Repository::project,
       "USER Enter repository project [%0s] : ", "ERROR ERROR: Repository project must be given"},
      {&Repository::version, "USER Enter version [%0s] : ", nullptr},
      {&Repository::description, "USER Enter description [%0s] : ", nullptr},
  };
  for (const auto& part : parts) {
    std::string& value = repository.*part.part;
    const auto entry = ask(part.prompt, value);
    if (entry && !entry->empty()) value = *entry;
    if (value.empty() && part.missing) return show(part.missing);
  }
  const dpgOwned<char> location(dpgRepositoryNameCreate(
      repository.path.c_str(), repository.database.c_str(), repository.project.c_str(),
      dpgNullIfEmpty(repository.version), dpgNullIfEmpty(repository.description)));
  chosen.outputSpec = location.get();
}

int dtarnOutputPathCommand(int, void*) {
  const Recipe recipe = openRecipe(chosen.recipeName);
  if (!recipe) {
    show("ERROR ERROR: %0s", dpgErrorGetLastText());
    return 0;
  }
  Repository current;
  if (readOutputSpec(recipe->adapter, &current)) {
    chooseRepository(current);
  } else if (const auto path = ask("USER Enter output path [%0s] : ", current.path);
             path && !path->empty()) {
    chosen.outputSpec = *path;
  }
  return 0;
}

int dtarnPublishCommand(int, void*) {
  ZemMdl model = nullptr;
  if (ZemMdlCurrentGet(&model) != 0 || !model) {
    show("ERROR ERROR: No current model to Publish");
    return 0;
  }
  if (!dtarnFileTypeIsLoadable(dtarnModelFileTypeGet(model))) {
    show("ERROR ERROR: Current model is not a supported Tarn file type");
    return 0;
  }
  std::vector<std::string> texts = {kProgram, "-EP"};
  if (!chosen.recipeName.empty()) texts.insert(texts.end(), {"-r", chosen.recipeName});
  if (!chosen.outputSpec.empty()) texts.insert(texts.end(), {"-p", chosen.outputSpec});
  std::vector<char*> arguments;
  for (std::string& text : texts) arguments.push_back(text.data());
  arguments.push_back(nullptr);

  dpgErrorCountsReset();
  const int failures = dvconFailureCountGet();
  int status = 0;
  {
    const dtarnUsersModels users;  // what the job loads is erased at the end of this block
    status = dvconMain(static_cast<int>(texts.size()), arguments.data(), dtarnFileConvertStart,
                       dtarnFileConvertComplete);
  }
  // A failed job counts as an error even if it has printed no error message.
  const bool failed = status == -1 || dvconFailureCountGet() > failures;
  const int errors = std::max(dpgErrorGetCount(), failed ? 1 : 0);
  const std::string result = errors == 0 && dpgWarningGetCount() == 0
                                 ? "OK"
                                 : "- " + std::to_string(errors) + " Errors " +
                                       std::to_string(dpgWarningGetCount()) + " Warnings";
  show("MESS Publish completed %0s", result.c_str());
  dtarnResultWrite();
  return 0;
}

int dtarnCommandLineCommand(int, void*) {
  constexpr size_t kCapacity = 2048;
  show("USER Enter command line : ");
  std::optional<std::string> line = readLine(kCapacity);
  if (!line) return 0;
  char** arguments = nullptr;
  const int count = dpgArgsTokenize(line->data(), 0, &arguments);
  std::string program = kProgram;
  arguments[0] = program.data();
  const int32_t mode = dvconRunModeGet();
  dvconRunModeSet(DVF_RUN_NONE);
  dtarnCommandLineConvert(count, arguments);
  dvconRunModeSet(mode);
  free(arguments);
  return 0;
}

// Runs a command of the user. Exceptions are caught here, so that they don't reach the host.
template <dtarnCommandAction action>
int guarded(int command, void* data) {
  return dpgGuard(0, [=] { return action(command, data); });
}

// ---- Registration

// Makes a command available for the host's ribbon (its tool bar), with the texts that the host
// shows there.
void addRibbonCommand(const char* name, dtarnCommandAction action, const char* label,
                      const char* help, const char* description, int code, const char* failure) {
  int command = 0;
  int status = ZemCmdActionAdd(name, action, 5, nullptr, 1, 1, &command);
  if (status != 0) {
    dpgError(code, 1, "Unable to add %s - %d\n", failure, status);
    return;
  }
  status = ZemCmdDesignate(command, label, help, description, kMessageFile);
  if (status != 0) dpgError(56085, 1, "Unable to Designate recipe menu action - %d\n", status);
}

bool convertCommandLine(int argumentCount, char** arguments) {
  const dtarnUsersModels users;  // what the jobs load is erased in the end
  char** files = nullptr;
  const int fileCount = dvconArgumentsParse(argumentCount, arguments, true, &files);
  if (dpgErrors.pendingAction != DPG_ABORT_NONE) return false;
  drcpFile* recipe = dvconRecipeLoad();
  if (!recipe) {
    dpgWarning(1, "Invalid Recipe file specified\n");
    return false;
  }
  drcpFileClose(recipe);
  const int32_t failures = dvconFailureCountGet();  // failures of earlier commands
  return dvconWorkerSetup(fileCount, files) == 0 &&
         dvconJobsRun(dtarnFileConvertStart, dtarnFileConvertComplete) == failures;
}

// Ends the run of a command line, and adds its jobs and failures to those of the whole session. A
// run that fails as a whole must count as a failure even if none of its jobs has. So at least
// `leastFailures` failures are counted.
void endRun(int32_t leastFailures) {
  const int32_t waiting = dvconCommandsWaitingGet();
  dvconFailureCountSet(std::max(dvconFailureCountGet(), leastFailures));
  dtarnResultWrite();
  const int32_t job = dvconJobNumberGet() + waiting, failures = dvconFailureCountGet() + waiting;
  dvconReset();
  dvconJobNumberSet(job);
  dvconFailureCountSet(failures);
}

}  // namespace

bool dtarnButtonCommandAdd(const char* name, dtarnCommandAction action, const char* title,
                           int actionError, int buttonError) {
  int command = 0;
  int status = ZemCmdActionAdd(name, action, 5, nullptr, 1, 1, &command);
  if (status != 0) {
    dpgError(actionError, 1, "Unable to add %s menu action - %d\n", title, status);
    return false;
  }
  status = ZemMenubarmenuPushbuttonAdd("Utilities", name, name, "Lumo View to Lumo Zem Adapter",
                                       "Utilities.util_aux", 1, command, kMessageFile);
  if (status != 0) {
    dpgError(buttonError, 1, "Unable to add %s menu button - %d\n", title, status);
    return false;
  }
  return true;
}

void dtarnInteractiveCommandsAdd(const char* recipeName, const char* outputPath) {
  chosen = {dpgEmptyIfNull(recipeName), dpgEmptyIfNull(outputPath)};
  const char* test = dpgGetenv("KSTEL_TARNPLUGIN_TEST");
  if (test && atoi(test) != 0) {
    dtarnButtonCommandAdd("TARNOA", guarded<dtarnCommandLineCommand>, "Tarn OA", 56080, 56081);
    // Registers a button that publishes the current model. When the host runs without a user, a
    // command of the same name starts the loop that converts waiting jobs. With a user there are no
    // such jobs, so the loop would end at once and end the host, too.
    dtarnButtonCommandAdd("TARN2KS", guarded<dtarnPublishCommand>, "tarn2ks", 56082, 56083);
  }
  addRibbonCommand("tarn_kstel_recipe_file", guarded<dtarnRecipeFileCommand>, "Recipe File",
                   "Set the recipe file to use", "Set the recipe file to use", 56085,
                   "recipe menu action");
  addRibbonCommand("tarn_kstel_output_path", guarded<dtarnOutputPathCommand>, "Output Path",
                   "Set the directory to write the output to", "Output Path", 56087,
                   "Output Path action");
  addRibbonCommand("tarn_kstel_publish", guarded<dtarnPublishCommand>, "Publish",
                   "Publish the current Model/Drawing", "Publish the current Model/Drawing", 56089,
                   "Publish action");
  const int status = ZemRibbonDefinitionfileLoad(u"zem2ks_ribbonui.rbn");
  if (status != 0) dpgError(56090, 1, "Unable to add Ribbon - %d\n", status);
}

int dtarnCommandLineConvert(int argumentCount, char** arguments) {
  const dtarnOptionScope adapterMode("adapter_mode");
  dtarnBannerInit(arguments[0]);
  dtarnState.jobFlags |= DTARN_PROCESS_COMMAND_LINE;
  dtarnState.displayState = 1;

  const int32_t failures = dvconFailureCountGet();
  const bool converted =
      dpgGuard(false, [=] { return convertCommandLine(argumentCount, arguments); });
  const int result = converted ? 0 : -1;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Conversion complete, returning %d\n",
             result);
  // endRun writes the result into the host's log. The line after it cancels the end of the process,
  // for which an option of the command line may have asked, because the host must go on.
  endRun(converted ? failures : failures + 1);
  dpgErrors.pendingAction = DPG_ABORT_NONE;
  dpgProgramNameSet(kProgram);
  dtarnState.jobFlags &= ~DTARN_PROCESS_COMMAND_LINE;
  dtarnState.displayState = 0;
  return result;
}
