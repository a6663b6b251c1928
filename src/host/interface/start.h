// How the CAD program starts and ends the plug-in, and functions that tell its release and its
// language.
#ifndef ZEM_START_H
#define ZEM_START_H

#include "host/interface/common.h"

// A function that the plug-in can call in the CAD program. The table of these functions is sorted
// by name in byte order, without duplicates, and stays valid as long as the plug-in is loaded.
struct HostFunctionEntry {
  void (*function)();
  const char* name;
};

// Types of the two functions that the plug-in exports, "user_initialize_plus" and
// "user_terminate_plus".
using ZemInitialize = int (*)(int argument1, void* argument2, const char* hostRelease,
                              const char* hostBuild, int reserved1, char16_t* message,
                              const char* textRoot, const char16_t* wideLibraryPath,
                              const char* libraryPath, int applicationId, int reserved2,
                              const HostFunctionEntry* functions, int functionCount, int language);
using ZemTerminate = void (*)();

enum : int { ZEM_MESSAGE_SIZE = 1024 };  // characters of the buffer `message`

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemToolkitUnicodeencodingIsEnabled, (int*, enabled))
ZEM_FUNCTION(ZemUIResourcepathStore, (const char16_t*, directory))
ZEM_FUNCTION(zemdev_pass_version_info, (int, buildCode))
ZEM_FUNCTION(ZemRunmodeGet, (int*, mode))
ZEM_FUNCTION(ZemHostDisplayversionGet, (char**, version))
ZEM_FUNCTION(ZemHostDisplaydatecodeGet, (char**, dateCode))
ZEM_FUNCTION(ZemUndoclearBypassInitialize)
ZEM_FUNCTION(ZemSessionLocaleGet, (int*, locale))
ZEM_FUNCTION(ZemMdlLocaleGet, (ZemMdl, model), (int*, locale))
ZEM_FUNCTION(ZemLocaleLangVariableGet, (int, locale), (char**, value))

#endif
