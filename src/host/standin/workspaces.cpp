// Data management: workspaces, each of which is a folder, and packages. host.json lists the
// workspaces:
//
//   "workspaces": {
//     "shop": {"server": "vault", "directory": "shop", "conflicts": {"checkin": "..."}}
//   }
//
// A package is a JSON file with the "directory" of its models and a "password".

#include <map>

#include "host/standin/files.h"
#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

struct Workspace {
  std::string name;
  std::string server;     // "" for a workspace that the host finds by its name alone
  std::string directory;  // ends in "/"
  // Texts that describe conflicts in this workspace, by the action that fails: "checkout",
  // "checkin", "undo" or "import".
  std::map<std::string, std::string> conflicts;
};

struct {
  std::map<std::string, std::string> users;  // passwords by name; without users anybody may enter
  std::vector<Workspace> all;
  std::map<std::string, const Workspace*> registered;  // by alias
  const Workspace* active = nullptr;
  bool isNamed = false;  // true after ZemWorkspaceRegister, which works only once
} management;

void activate(const Workspace* workspace, const std::string& place) {
  management.active = workspace;
  session.workspaceDirectory = workspace ? workspace->directory : "";
  session.workspacePlace = place;
}

ZemStatus answerConflict(const char* action, ZemServerconflicts* conflicts) {
  if (!management.active) return ZEM_TK_BAD_CONTEXT;
  const std::string* conflict = lookUp(management.active->conflicts, action);
  if (!conflict) return ZEM_TK_NO_ERROR;
  *conflicts = handleTo<ZemServerconflicts>(*conflict);
  return ZEM_TK_CHECKOUT_CONFLICT;
}

const Workspace* registeredAs(const std::string& alias) {
  const auto* found = lookUp(management.registered, alias);
  return found ? *found : nullptr;
}

struct Place {
  const Workspace* workspace = nullptr;
  std::string file;
};

// Splits the address of a workspace or a file in it, "hdws://ALIAS/NAME/FILE" or
// "hdws://ALIAS/FILE", into its parts.
Place parsePlace(const std::string& url) {
  constexpr size_t kStart = sizeof "hdws://" - 1;
  const size_t slash = url.find_first_of("/\\", kStart);
  if (slash == std::string::npos) return {};
  const Workspace* found = registeredAs(url.substr(kStart, slash - kStart));
  if (!found) return {};
  return {found, url.substr(url.find_last_of("/\\") + 1)};
}

ZemStatus exportModel(const std::string& name, int type, const std::string& directory) {
  Model* model = nullptr;
  if (ZemStatus status = retrieveModel(name, type, &model)) return status;
  return backup(model, directory);
}

struct ImportOptions {
  char16_t password[ZEM_LINE_SIZE];
};

}  // namespace

std::string host::placeOf(const std::string& name) {
  if (name.starts_with("hdws:")) {
    const Place place = parsePlace(name);
    return place.workspace ? place.workspace->directory + place.file : "";
  }
  const std::string path = plat::LinuxPath(name);
  return plat::NewPath(path.starts_with("/") ? path : session.directory + path);
}

ZemStatus host::writeFile(const std::string& path, const std::string& content) {
  if (!plat::IsDirectory(path.substr(0, path.rfind('/') + 1).c_str())) return ZEM_TK_INVALID_DIR;
  FILE* file = plat::Fopen(path.c_str(), "w");
  if (!file) return ZEM_TK_CANT_WRITE;
  const bool isWritten = fwrite(content.data(), 1, content.size(), file) == content.size();
  return fclose(file) == 0 && isWritten ? ZEM_TK_NO_ERROR : ZEM_TK_CANT_WRITE;
}

void host::readWorkspaces(JsonObject& json) {
  management.users = json.get("users", management.users);
  if (!json.has("workspaces")) return;
  JsonObject list = json.object("workspaces");
  for (const auto& [name, value] : list.items()) {
    JsonObject item = list.object(name.c_str());
    Workspace workspace = {name, item.get<std::string>("server", ""),
                           session.directory + item.get<std::string>("directory") + "/",
                           item.get("conflicts", std::map<std::string, std::string>())};
    if (!plat::IsDirectory(workspace.directory.c_str())) item.fail("directory", "isn't there");
    management.all.push_back(std::move(workspace));
  }
}

namespace serve {

int ZemBrowserAuthenticate(const char16_t* user, const char16_t* password) {
  if (management.users.empty()) return ZEM_TK_NO_ERROR;
  const std::string* expected = lookUp(management.users, plat::ToUtf8(user));
  const bool isRight = expected && *expected == plat::ToUtf8(password);
  return isRight ? ZEM_TK_NO_ERROR : ZEM_TK_GENERAL_ERROR;
}

int ZemServerRegister(const char16_t* alias, const char16_t* server, const char16_t* workspace,
                      char16_t** url) {
  const std::string name = plat::ToUtf8(alias);
  const Workspace* found = findByName(management.all, plat::ToUtf8(workspace));
  if (!found || found->server != plat::ToUtf8(server)) return ZEM_TK_E_NOT_FOUND;
  if (!management.registered.try_emplace(name, found).second) return ZEM_TK_E_IN_USE;
  *url = handOutWide("hdws://" + name + "/" + found->name + "/");
  return ZEM_TK_NO_ERROR;
}

int ZemServerActivate(const char16_t* alias) {
  const std::string name = plat::ToUtf8(alias);
  const Workspace* found = registeredAs(name);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  activate(found, "hdws://" + name + "/" + found->name + "/");
  return ZEM_TK_NO_ERROR;
}

int ZemServerUnregister(const char16_t* alias) {
  const std::string name = plat::ToUtf8(alias);
  const Workspace* found = registeredAs(name);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  management.registered.erase(name);
  if (management.active == found) activate(nullptr, "");
  return ZEM_TK_NO_ERROR;
}

int ZemWorkspaceRegister(const char16_t* name) {
  const Workspace* found = findByName(management.all, plat::ToUtf8(name));
  if (!found || !found->server.empty()) return ZEM_TK_BAD_INPUTS;
  if (management.isNamed) return ZEM_TK_E_BUSY;
  management.isNamed = true;
  activate(found, found->name + "||");
  return ZEM_TK_NO_ERROR;
}

int ZemServerModelNameToAliasedURL(const char16_t* alias, const char16_t* fileName,
                                   char16_t** url) {
  const std::string name = plat::ToUtf8(alias), file = plat::ToUtf8(fileName);
  const Workspace* found = registeredAs(name);
  if (!found || plat::ExistingVersion(found->directory + file).empty()) return ZEM_TK_E_NOT_FOUND;
  *url = handOutWide("hdws://" + name + "/" + found->name + "/" + file);
  return ZEM_TK_NO_ERROR;
}

// Creates options for ZemServerObjectsCheckout, which copies a model into a workspace. They would
// say which of the models that it needs are copied with it. They have no effect here, because all
// models already lie in the single folder of the workspace.
int ZemServercheckoutoptsAlloc(ZemServercheckoutopts* options) {
  *options = reinterpret_cast<ZemServercheckoutopts>(handOutOne(0));
  return ZEM_TK_NO_ERROR;
}

int ZemServercheckoutoptsDependencySet(ZemServercheckoutopts options, int) {
  return options ? ZEM_TK_NO_ERROR : ZEM_TK_BAD_INPUTS;
}

int ZemServercheckoutoptsFree(ZemServercheckoutopts options) {
  giveBack(options);
  return ZEM_TK_NO_ERROR;
}

int ZemServerObjectsCheckout(const void*, const char16_t* url, int, ZemServercheckoutopts,
                             char16_t** checkedOut, ZemServerconflicts* conflicts) {
  if (!parsePlace(plat::ToUtf8(url)).workspace) return ZEM_TK_BAD_INPUTS;
  if (int status = answerConflict("checkout", conflicts)) return status;
  *checkedOut = handOutWide(plat::ToUtf8(url));
  return ZEM_TK_NO_ERROR;
}

int ZemServerObjectsCheckin(const void*, const void*, ZemServerconflicts* conflicts) {
  return answerConflict("checkin", conflicts);
}

int ZemServerMultiobjectsUndocheckout(const void*, ZemServerconflicts* conflicts) {
  return answerConflict("undo", conflicts);
}

int ZemServerconflictsDescriptionGet(ZemServerconflicts conflicts, char16_t** description) {
  *description = handOutWide(*reinterpret_cast<const std::string*>(conflicts));
  return ZEM_TK_NO_ERROR;
}

// Creates options for an import or export. They are never freed, since the interface has no
// function for that.
int ZemServerImpexoptsAlloc(ZemServerImpexopts* options) {
  ImportOptions* made = handOutOne(ImportOptions{});
  keep(made);
  *options = reinterpret_cast<ZemServerImpexopts>(made);
  return ZEM_TK_NO_ERROR;
}

int ZemServerImpexoptsSyncflagsSet(ZemServerImpexopts, int, int, int) { return ZEM_TK_NO_ERROR; }

int ZemServerImpexoptsPasswordSet(ZemServerImpexopts options, const char16_t* password) {
  if (!options) return ZEM_TK_BAD_INPUTS;
  auto* record = reinterpret_cast<ImportOptions*>(options);
  return copyText(plat::ToUtf8(password), record->password, ZEM_LINE_SIZE);
}

int ZemServerWorkspaceImport(const char16_t* package, ZemServerImpexopts options, int,
                             ZemServerconflicts* conflicts) {
  const std::string file = plat::ExistingPath(placeOf(plat::ToUtf8(package)));
  try {
    const nlohmann::json content = readJson(file);
    const auto* given = reinterpret_cast<const ImportOptions*>(options);
    const std::string password = given ? plat::ToUtf8(given->password) : "";
    if (content.value("password", "") != password) return ZEM_TK_GENERAL_ERROR;
    static Workspace imported;
    imported.name = content.at("directory").get<std::string>();
    imported.directory = file.substr(0, file.rfind('/') + 1) + imported.name + "/";
    imported.conflicts = content.value("conflicts", imported.conflicts);
    activate(&imported, imported.name + "||");
    return answerConflict("import", conflicts);
  } catch (const std::exception& e) {
    fprintf(stderr, "host: %s isn't a package: %s\n", file.c_str(), e.what());
    return ZEM_TK_INVALID_FILE;
  }
}

int ZemCurrentWorkspaceExport(int kind, void* objects, const char16_t* directory) {
  if (!management.active || !objects) return ZEM_TK_BAD_CONTEXT;
  const std::string target = placeOf(plat::ToUtf8(directory) + "/");
  for (int i = 0; i < arraySize(objects); i++) {
    int status = 0;
    if (kind == ZEM_EXPORT_NAMES) {
      const auto& record = static_cast<const ZemMdlnameRecord*>(objects)[i];
      status = exportModel(plat::ToUtf8(record.name), record.type, target);
    } else {
      const Place place = parsePlace(plat::ToUtf8(static_cast<const char16_t**>(objects)[i]));
      Model name;
      readName(place.file, &name);
      status = exportModel(name.name, name.fileType, target);
    }
    if (status != ZEM_TK_NO_ERROR) return status;
  }
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
