#include "toolkit/paths/modules.h"

#include <algorithm>
#include <string>

#include "platform/plat/text.h"
#include "platform/win/process.h"
#include "toolkit/core/context.h"
#include "toolkit/core/folders.h"
#include "toolkit/paths/entry.h"
#include "toolkit/sandbox/processes.h"

// ---- Loading

btkStatus btk_module_load(win::Module* module, const char* name) {
  if (!module) return BTK_E_INVALID_ARG;
  *module = name ? win::LoadLibraryA(name) : win::NO_MODULE;
  if (!name) return BTK_E_INVALID_ARG;
  return *module == win::NO_MODULE ? btk_map_win32_error() : BTK_E_OK;
}

btkStatus btk_module_load_w(win::Module* module, const char16_t* name) {
  return btk_module_load(module, name ? btkNarrowText(name).text() : nullptr);
}

btkStatus btk_module_load_dir(win::Module* module, const char* folder, const char* name) {
  if (!module || !name) return BTK_E_INVALID_ARG;
  btkFSString path(folder);
  if (!path.AppendName((std::string(name) + ".dll").c_str())) return BTK_E_INVALID_ARG;
  return btk_module_load(module, path.MB());
}

btkStatus btk_module_load_dir_w(win::Module* module, const char16_t* folder, const char16_t* name) {
  return btk_module_load_dir(module, btkNarrowText(folder).text(),
                             name ? btkNarrowText(name).text() : nullptr);
}

btkStatus btk_module_free(win::Module module) {
  if (module == win::NO_MODULE) return BTK_E_INVALID_ARG;
  return win::FreeLibrary(module) ? BTK_E_OK : btk_map_win32_error();
}

// ---- Names of files

namespace {

// Gets the path of the file from which a program or library was loaded. NO_MODULE means the program
// itself.
btkStatus findFile(win::Module module, std::u16string* path) {
  path->resize(win::GetModuleFileNameW(module, nullptr, 0));
  if (path->empty()) return btk_map_win32_error();
  path->resize(win::GetModuleFileNameW(module, path->data(), static_cast<uint32_t>(path->size())));
  return BTK_E_OK;
}

btkStatus findFileOf(const void* address, std::u16string* path) {
  if (!address) return BTK_E_INVALID_ARG;
  const win::Module module = win::ModuleOf(address);
  return module == win::NO_MODULE ? BTK_E_MODULE_NOT_FOUND : findFile(module, path);
}

btkStatus findProgram(win::Handle process, std::u16string* path) {
  if (process == win::NO_HANDLE) return BTK_E_INVALID_ARG;
  if (process == win::THIS_PROCESS) return findFile(win::NO_MODULE, path);
  const std::string image = btkSbProcessText("GetProcessImage", process, win::GetProcessImage);
  if (image.empty()) return btk_map_win32_error();
  *path = plat::ToUtf16(image);
  return BTK_E_OK;
}

btkStatus answer(const std::u16string& found, char* path, size_t room) {
  const std::string text = plat::ToUtf8(found);
  if (text.size() >= room) return BTK_E_BUFFER_OVERFLOW;
  std::copy_n(text.c_str(), text.size() + 1, path);
  return BTK_E_OK;
}

btkStatus answer(const std::u16string& found, char16_t* path, size_t room) {
  const size_t length = std::min(found.size(), room - 1);
  std::copy_n(found.c_str(), length, path);
  path[length] = 0;
  return length == found.size() ? BTK_E_OK : BTK_E_BUFFER_OVERFLOW;
}

// Gets the path of a module by calling `find`, and copies it to the caller's buffer or string.
// `where` tells `find` which module is meant: it is a handle, or an address in the module.
template <class Where, class Unit>
btkStatus tell(btkStatus (*find)(Where, std::u16string*), Where where, Unit* path, size_t room) {
  if (!path || room == 0) return BTK_E_INVALID_ARG;
  *path = 0;
  std::u16string found;
  const btkStatus status = find(where, &found);
  return status == BTK_E_OK ? answer(found, path, room) : status;
}

template <class Where, class Unit>
btkStatus tell(btkStatus (*find)(Where, std::u16string*), Where where, btkBasicString<Unit>* path) {
  if (!path) return BTK_E_INVALID_ARG;
  std::u16string found;
  const btkStatus status = find(where, &found);
  *path = status == BTK_E_OK ? found.c_str() : u"";
  return status;
}

}  // namespace

btkStatus btk_module_file_name(const void* address, char* path, size_t room) {
  return tell(findFileOf, address, path, room);
}
btkStatus btk_module_file_name_w(const void* address, char16_t* path, size_t room) {
  return tell(findFileOf, address, path, room);
}
btkStatus btk_module_file_name_str(const void* address, btkString* path) {
  return tell(findFileOf, address, path);
}
btkStatus btk_module_file_name_wstr(const void* address, btkWString* path) {
  return tell(findFileOf, address, path);
}

btkStatus btk_process_image_name(win::Handle process, char* path, size_t room) {
  return tell(findProgram, process, path, room);
}
btkStatus btk_process_image_name_w(win::Handle process, char16_t* path, size_t room) {
  return tell(findProgram, process, path, room);
}
btkStatus btk_process_image_name_str(win::Handle process, btkString* path) {
  return tell(findProgram, process, path);
}
btkStatus btk_process_image_name_wstr(win::Handle process, btkWString* path) {
  return tell(findProgram, process, path);
}

btkStatus btk_self_image_name(char* path, size_t room) {
  return btk_process_image_name(win::THIS_PROCESS, path, room);
}
btkStatus btk_self_image_name_w(char16_t* path, size_t room) {
  return btk_process_image_name_w(win::THIS_PROCESS, path, room);
}
btkStatus btk_self_image_name_str(btkString* path) {
  return btk_process_image_name_str(win::THIS_PROCESS, path);
}
btkStatus btk_self_image_name_wstr(btkWString* path) {
  return btk_process_image_name_wstr(win::THIS_PROCESS, path);
}

// ---- The program's short name

namespace {

btkString registeredName() {
  std::string name(btk_program_name_copy(nullptr, 0), '\0');
  btk_program_name_copy(name.data(), static_cast<int32_t>(name.size()));
  return name.c_str();
}

// Returns the name of a file without folder and extension. Returns "" if the toolkit is in a
// library of its own, since the name of that says nothing about the program.
btkString lastNameOf(const btkString& path) {
  const btkString name = btkFSEntry(path).GetName();
  return name.MatchPattern("baselib*.dll") ? btkString("") : btkFSEntry(name).StripExtension();
}

}  // namespace

btkStatus btk_program_base_name(btkString* name) {
  if (!name) return BTK_E_INVALID_ARG;
  *name = "";
  btkString path = registeredName();
  const btkStatus status =
      path.IsEmpty()
          ? btk_module_file_name_str(reinterpret_cast<void*>(btk_program_base_name), &path)
          : BTK_E_OK;
  if (status != BTK_E_OK) return status;
  *name = lastNameOf(path);
  if (!name->IsEmpty()) return BTK_E_OK;
  const LIBS_CTX* const library = btk_get_library_context();
  const int32_t number = library ? library->number : 0;
  if (number == 0 && btk_self_image_name_str(&path) == BTK_E_OK) *name = lastNameOf(path);
  if (name->IsEmpty()) name->AssignInt(number);
  return BTK_E_OK;
}

// ---- Versions

bool btk_module_dll_version(win::Module module, btkModuleVersion* version) {
  struct Request {
    uint32_t size, major, minor, build, platform;
  } request = {sizeof(Request), 0, 0, 0, 0};
  void* const function = win::GetProcAddress(module, "DllGetVersion");
  if (!function || reinterpret_cast<int32_t (*)(Request*)>(function)(&request) < 0) return false;
  *version = {request.major, request.minor, 0, request.build};
  return true;
}

btkStatus btk_dll_get_version(const char* name, btkModuleVersion* version) {
  if (!name || !version) return BTK_E_INVALID_ARG;
  win::Module module;
  if (btk_module_load(&module, name) != BTK_E_OK) return BTK_E_MODULE_NOT_FOUND;
  const bool isKnown = btk_module_dll_version(module, version);
  win::FreeLibrary(module);
  return isKnown ? BTK_E_OK : BTK_E_MODULE_NOT_FOUND;
}

btkStatus btk_dll_get_version_w(const char16_t* name, btkModuleVersion* version) {
  return btk_dll_get_version(name ? btkNarrowText(name).text() : nullptr, version);
}
