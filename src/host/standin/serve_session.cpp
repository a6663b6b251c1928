// Host functions around the session: start and end, options, commands, models by name, memory.

#include <cstring>

#include "host/standin/serve.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

using namespace host;

namespace serve {

// ---- Start and end

int ZemToolkitUnicodeencodingIsEnabled(int* enabled) {
  *enabled = 1;
  return ZEM_TK_NO_ERROR;
}

int ZemUIResourcepathStore(const char16_t*) { return ZEM_TK_NO_ERROR; }

int zemdev_pass_version_info(int) { return 1; }

int ZemRunmodeGet(int* mode) {
  *mode = 0;
  return ZEM_TK_NO_ERROR;
}

// The caller owns the text and returns it through ZemStringFree.
int ZemHostDisplayversionGet(char** version) {
  *version = handOutText(session.release);
  return ZEM_TK_NO_ERROR;
}

int ZemHostDisplaydatecodeGet(char** dateCode) {
  *dateCode = handOutText(session.dateCode);
  return ZEM_TK_NO_ERROR;
}

int ZemUndoclearBypassInitialize() { return ZEM_TK_NO_ERROR; }

int ZemSessionLocaleGet(int* locale) {
  *locale = session.locale;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlLocaleGet(ZemMdl, int* locale) { return ZemSessionLocaleGet(locale); }

// ---- Options, commands and macros

int ZemConfigoptGet(const char16_t* option, char16_t* value) {
  auto found = session.options.find(plat::ToUtf8(option));
  if (found == session.options.end()) return ZEM_TK_E_NOT_FOUND;
  return copyText(found->second, value, ZEM_PATH_SIZE);
}

int ZemConfigoptSet(const char16_t* option, const char16_t* value) {
  // Adds an unknown option and overwrites a known one, so ZemConfigoptGet finds whatever was set
  // last.
  session.options[plat::ToUtf8(option)] = plat::ToUtf8(value);
  return ZEM_TK_NO_ERROR;
}

int ZemTrailfileCommentWrite(const char16_t* comment) {
  session.lastComment = plat::ToUtf8(comment);
  return ZEM_TK_NO_ERROR;
}

int ZemMacroLoad(const char16_t* macro) {
  // The macro is only queued, in the order of the calls, and doesn't run here.
  session.macros.push_back(plat::ToUtf8(macro));
  return ZEM_TK_NO_ERROR;
}

int ZemCmdActionAdd(const char* name, ZemCommandAction action, int, const void*, int, int,
                    int* command) {
  // The number of a command is the list's size after it was added, so the first gets 1 and 0 is
  // never a command. Numbers stay right only while nothing is removed or reordered. Adding a name
  // twice gives two commands.
  session.commands.push_back({name, action});
  *command = static_cast<int>(session.commands.size());
  return ZEM_TK_NO_ERROR;
}

int ZemMenubarmenuPushbuttonAdd(const char*, const char*, const char*, const char*, const char*,
                                int, int command, const char16_t*, const char*) {
  // Valid numbers run from 1 to the size of the list, as ZemCmdActionAdd gave them: with three
  // commands, 3 is known, while 0 and 4 aren't. A command therefore has to be added before its
  // button.
  bool isKnown = command > 0 && command <= static_cast<int>(session.commands.size());
  return isKnown ? ZEM_TK_NO_ERROR : ZEM_TK_BAD_INPUTS;
}

// ---- Models by name

int ZemDirectoryCurrentGet(char16_t* path) {
  return copyText(session.directory, path, ZEM_PATH_SIZE);
}

int ZemDirectoryChange(const char16_t* path) {
  std::string directory = plat::ExistingPath(plat::ToUtf8(path));
  // Checked before the session changes, so a failed call keeps the old directory.
  if (!plat::IsDirectory(directory.c_str())) return ZEM_TK_INVALID_DIR;
  // The session's directory ends with a slash after this: "/parts" becomes "/parts/", and
  // "/parts/" stays as it is.
  if (!directory.ends_with("/")) directory += "/";
  session.directory = directory;
  return ZEM_TK_NO_ERROR;
}

int ZemFileSubtypeGet(const char16_t*, const void*, const void*, int* subtype) {
  *subtype = 0;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlnameRetrieve(const char16_t* name, int type, ZemMdl* model) {
  // Starts as null because the handle is written whatever the status is, and must not be left
  // undefined when the retrieval fails.
  Model* found = nullptr;
  int status = retrieveModel(plat::ToUtf8(name), type, &found);
  *model = handleOf(found);
  return status;
}

// Only asks findModel and, unlike ZemMdlnameRetrieve, doesn't call retrieveModel. When there is no
// such model, the handle becomes null.
int ZemMdlnameInit(const char16_t* name, int type, ZemMdl* model) {
  *model = handleOf(findModel(plat::ToUtf8(name), type));
  return *model ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemMdlInit(const char16_t* name, int type, ZemMdl* model) {
  return ZemMdlnameInit(name, type, model);
}

int ZemSessionMdlList(int type, ZemMdl** models, int* count) {
  std::vector<ZemMdl> found;
  for (auto& [name, model] : session.models) {
    // ZEM_MDL_UNUSED as the wanted type matches models of all types.
    if (type == model->type || type == ZEM_MDL_UNUSED) found.push_back(handleOf(model.get()));
  }
  *models = nullptr;
  *count = static_cast<int>(found.size());
  // The results are already set to null and 0, so a caller that ignores the status doesn't read
  // old values.
  if (found.empty()) return ZEM_TK_E_NOT_FOUND;
  *models = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemMdlErase(ZemMdl model) { return eraseModel(modelOf(model), false); }

int ZemMdlEraseAll(ZemMdl model) { return eraseModel(modelOf(model), true); }

// No window shows a model, and none is an instance of a family or had trouble when it was loaded.
int ZemMdlWindowGet(ZemMdl, int*) { return ZEM_TK_E_NOT_FOUND; }
int ZemFaminstanceGenericGet(ZemMdl, int, ZemMdl*) { return ZEM_TK_E_NOT_FOUND; }
int ZemSolidRetrievalErrorsGet(ZemMdl, void**) { return ZEM_TK_E_NOT_FOUND; }

int ZemMdlTypeGet(ZemMdl model, int* type) {
  *type = modelOf(model)->type;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlFiletypeGet(ZemMdl model, int* fileType) { return ZemMdlTypeGet(model, fileType); }

int ZemMdlMdlnameGet(ZemMdl model, char16_t* mdlname) {
  return copyText(modelOf(model)->name, mdlname, ZEM_MDLNAME_SIZE);
}

int ZemMdlExtensionGet(ZemMdl model, char16_t* name) {
  return copyText(modelOf(model)->extension, name, ZEM_NAME_SIZE);
}

int ZemMdlDirectoryPathGet(ZemMdl model, char16_t* path) {
  return copyText(modelOf(model)->directory, path, ZEM_PATH_SIZE);
}

int ZemMdlOriginGet(ZemMdl model, char16_t* path) {
  return copyText(modelOf(model)->file, path, ZEM_PATH_SIZE);
}

int ZemFileMdlnameParse(const char16_t* fullName, char16_t* directory, char16_t* mdlname,
                        char16_t* extension, int* version) {
  Model name;
  readName(plat::ToUtf8(fullName), &name);
  *version = name.version;
  // The first text that doesn't fit ends the call. What was written before it, such as the
  // version, stays written, and the later buffers are untouched.
  if (int status = copyText(name.directory, directory, ZEM_PATH_SIZE)) return status;
  if (int status = copyText(name.name, mdlname, ZEM_MDLNAME_SIZE)) return status;
  return copyText(name.extension, extension, ZEM_NAME_SIZE);
}

// ---- Arrays and texts

int ZemArrayAlloc(int count, int elementSize, int growthStep, void** array) {
  // A count of 0 is allowed, but elements need a size above 0.
  if (count < 0 || elementSize <= 0 || !array) return ZEM_TK_BAD_INPUTS;
  *array = newArray(count, elementSize, growthStep);
  return ZEM_TK_NO_ERROR;
}

int ZemArrayObjectAdd(void** array, int count, const void* elements) {
  if (!array || !*array || count < 0) return ZEM_TK_BAD_INPUTS;
  // Gets the address of the caller's pointer and so can replace it when the array has to move.
  // Other copies of the pointer may be stale afterwards.
  appendToArray(array, count, elements);
  return ZEM_TK_NO_ERROR;
}

int ZemArraySizeGet(const void* array, int* count) {
  if (!array) return ZEM_TK_BAD_INPUTS;
  *count = arraySize(array);
  return ZEM_TK_NO_ERROR;
}

int ZemArrayFree(void** array) {
  giveBack(*array);
  *array = nullptr;
  return ZEM_TK_NO_ERROR;
}

// The pointer comes by value and can't be cleared as in ZemArrayFree, so the caller must not use
// it afterwards.
int ZemStringFree(char* text) {
  giveBack(text);
  return ZEM_TK_NO_ERROR;
}

int ZemWstringFree(char16_t* text) {
  giveBack(text);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
