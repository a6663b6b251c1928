/*
 * Reads from the recipe which library and function to use, loads the library into the host, calls
 * the function once with the model's name and type, and unloads the library. Each failure ends in
 * a message and not in a return value, so the caller can't tell whether the notice arrived.
 */
#include "converter/entry/load_notice.h"

#include <string>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

// Filled from the recipe. All four texts must be non-empty before the library is loaded.
struct Application {
  std::string name, function, library, texts;
};

void monitorApplication(const std::string& title, const Application& application) {
  monitorJob(title + "\n");
  monitorJob("\t App Name = [" + application.name + "]\n");
  monitorJob("\t DLL Name = [" + application.library + "]\n");
  monitorJob("\t Text Dir = [" + application.texts + "]\n");
}

// Cuts names to ZEM_NAME_SIZE - 1 characters. copy() writes no terminating null, and the last
// element of the array stays untouched.
void setName(const char16_t* name, ZemArgument* argument) {
  std::u16string(name).copy(argument->name, ZEM_NAME_SIZE - 1);
}

// The caller keeps the handle and must unload the library only after this returns. Both arrays are
// freed here, also if the called function fails.
void tell(const dtarnModel* model, const Application& application, ZemToolkitDll handle) {
  ZemArgument *arguments = nullptr, *results = nullptr;
  int status = ZemArrayAlloc(2, 1, &arguments);
  if (status != 0) {
    monitorJob("Not able to allocate arguments for external Zem/TK  DLL call [err = " +
               std::to_string(status) + "]\n");
    return;
  }
  // The function finds its arguments by position, so this order is fixed: the name is at index 0,
  // the type at index 1.
  setName(u"Model Name", &arguments[0]);
  ZemValuedataWstringSet(&arguments[0].value, dtarnWide(model->modelName.c_str()).c_str());
  setName(u"Model Type", &arguments[1]);
  arguments[1].value.kind = ZEM_VALUE_INTEGER;
  arguments[1].value.integer = model->fileType;
  status = ZemToolkitTaskExecute(handle, application.function.c_str(), arguments, &results);
  if (status != 0) {
    monitorJob("Calling the external function from Zem/TK  DLL failed [err = " +
               std::to_string(status) + "]\n");
  }
  ZemArgumentZemarrayFree(&arguments);
  // Stays null if the function returns no results.
  if (results) ZemArgumentZemarrayFree(&results);
}

}  // namespace

void dtarnLoadNotify(const dtarnFile* job) {
  const dregNode* recipe = job->file->recipe->adapter;
  // Without this setting the default 0 applies and no library is touched.
  if (drcpFileGetInteger(recipe, "notifyLoad", 0) == 0) return;
  const Application application = {drcpFileGetString(recipe, "externalTKAppName", ""),
                                   drcpFileGetString(recipe, "notifyFuncName", ""),
                                   drcpFileGetString(recipe, "externalTKDLL", ""),
                                   drcpFileGetString(recipe, "externalTKTextDir", "")};
  if (application.name.empty() || application.function.empty() || application.library.empty() ||
      application.texts.empty()) {
    dpgError(56330, 1, "Failed to Invoke External TK DLL; Check the Verbose log\n");
    monitorApplication("Improper arguments for Loading external TK DLL: ", application);
    return;
  }
  monitorApplication("Loading external TK DLL: ", application);
  ZemToolkitDll handle = nullptr;
  int loadStatus = 0;
  int status = ZemToolkitDllLoad(
      dtarnWide(application.name.c_str()).c_str(), dtarnWide(application.library.c_str()).c_str(),
      dtarnWide(application.texts.c_str()).c_str(), 0, &handle, &loadStatus, nullptr);
  // A null handle counts as a failure even with status 0, because the steps below need it.
  if (status != 0 || !handle) {
    dpgError(56330, 1, "Fauil to Invoke External TK DLL; Check the Verbose log\n");
    monitorJob("Failed to load the external Zem/TK  DLL [err = " + std::to_string(status) +
               "] [load Err = " + std::to_string(loadStatus) + "] \n");
    return;
  }
  tell(job->model, application, handle);
  status = ZemToolkitDllUnload(handle);
  if (status != 0) {
    monitorJob("Failed to unload the external Zem/TK  DLL [err = " + std::to_string(status) +
               "]\n");
  }
}
