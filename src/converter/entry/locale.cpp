/*
 * Compares the locale number of a job's model with that of the host's session and acts on a
 * difference. Both numbers are first turned into values of ZEM_LANG. A worker that runs under the
 * helper then sends it the model's value and asks for a restart. If that isn't possible or fails,
 * the mismatch is reported as an error and the caller is told to carry on in the present session.
 */
#include "converter/entry/locale.h"

#include <string>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "driver/dvcon/protocol.h"
#include "driver/dvcon/settings.h"
#include "driver/dvcon/start.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

// The host's numbers for locales that don't stand for a language.
constexpr int kLocaleMultiByte = 6;
constexpr int kLocaleSingleByte = 11;

// Finds the value of the environment variable ZEM_LANG with which the host runs in this locale.
// Returns false if the host doesn't know one; `status` is then the result of its function.
bool languageVariable(int locale, int* status, std::string* value) {
  char* text = nullptr;
  *status = ZemLocaleLangVariableGet(locale, &text);
  // Success without a text also counts as a failure. `value` is written only on success, so a
  // caller can preset it with a fallback.
  if (*status != 0 || !text) return false;
  *value = text;
  ZemStringFree(text);
  return true;
}

bool sendLine(const std::string& line) {
  return dvconServerMessageSend(static_cast<int>(line.size()), line.c_str()) == 0;
}

// Asks the helper, the program that starts workers, for a worker that runs in the language of the
// model. Returns true if the helper accepts.
bool restartInLocale(const dtarnFile* job, const std::string& sessionVariable,
                     const std::string& modelVariable) {
  const dregNode* recipe = job->file->recipe->adapter;
  // Three conditions must hold before anything is sent: this process is a worker, its server is
  // the helper, and the recipe gives workerRestartInLocale a nonzero value.
  if (dvconRunModeGet() != DVF_RUN_WORKER || dvconServerTypeGet() != DVF_SERVER_HELPER ||
      !drcpFileGetInteger(recipe, "workerRestartInLocale", 0)) {
    return false;
  }
  dpgPrint("Attempting to restarting worker with ZEM_LANG set to \"%s\"\n", modelVariable.c_str());
  // This line goes out before the ENV line and is optional: if sending it fails, there is only a
  // warning and the restart is still tried.
  if (drcpFileGetInteger(recipe, "workerResetDefaultLocale", 0) &&
      !sendLine("$HELPER$ DEFAULTENV \"ZEM_LANG\" \"" + sessionVariable + "\"\n")) {
    dpgWarning(1, "Failed to write default locale [%s]\n", sessionVariable.c_str());
  }
  // The && keeps the order: no restart is requested unless the new ZEM_LANG was sent first.
  return sendLine("$HELPER$ ENV \"ZEM_LANG\" \"" + modelVariable + "\"\n") &&
         dvconServerRestart() == 0;
}

}  // namespace

bool dtarnLocaleCheck(const dtarnFile* job) {
  const dtarnModel* model = job->model;
  const char* name = model->fileName.c_str();
  int modelLocale = 0, sessionLocale = 0;
  int status = ZemMdlLocaleGet(model->model, &modelLocale);
  // Skipped if the first query failed, so that `status` keeps the first error for the message.
  if (status == 0) status = ZemSessionLocaleGet(&sessionLocale);
  if (status != 0) {
    dpgPrint("\n");
    dpgError(56306, 1, "Failed to retrieval locale information for \"%s\" (err = %d)\n", name,
             status);
  } else {
    const bool differ = modelLocale != sessionLocale;
    if (differ) {
      dpgPrint("Model locale %d different than session locale %d\n", modelLocale, sessionLocale);
    }
    if (modelLocale == kLocaleMultiByte || modelLocale == kLocaleSingleByte) {
      dpgError(56318, 1,
               "Tarn file uses generic %s-byte language locale, output may be incorrect\n",
               modelLocale == kLocaleMultiByte ? "multi" : "single");
      // With model 6 and session 3, the model's number becomes 0 and the lookup below uses 0. With
      // 6 and 6 it stays, and no mismatch is reported.
      if (differ) modelLocale = 0;
    }
  }
  // Compares again instead of using `differ`, because the model's number may have become 0 above
  // and may now equal the session's.
  if (status == 0 && modelLocale != sessionLocale) {
    std::string sessionVariable, modelVariable = "<UNKNOWN>";
    if (!languageVariable(sessionLocale, &status, &sessionVariable)) {
      dpgWarning(1, "Call to ZemLocaleLangVariableGet failed for session locale %d [%d]\n",
                 sessionLocale, status);
    }
    // Overwrites `status`, so the final error shows the result of the model's lookup, not the
    // session's. If it fails, `modelVariable` is still "<UNKNOWN>" there.
    const bool known = languageVariable(modelLocale, &status, &modelVariable);
    if (!known) {
      dpgError(56308, 1, "Call to ZemLocaleLangVariableGet failed %d [%s]\n", status, "<NULL>");
    } else if (restartInLocale(job, sessionVariable, modelVariable)) {
      return false;
    }
    dpgError(56307, 1,
             "Locale of component \"%s\" is not compatible with Tarn locale, set ZEM_LANG to "
             "\"%s\" (%d,%d,%d)\n",
             name, modelVariable.c_str(), modelLocale, sessionLocale, status);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Model locale %d, session locale %d\n",
             modelLocale, sessionLocale);
  return true;
}
