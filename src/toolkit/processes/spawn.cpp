#include "toolkit/processes/spawn.h"

#include <cstring>
#include <string>
#include <vector>

#include "platform/win/crt.h"
#include "platform/win/owner.h"
#include "platform/win/texts.h"
#include "toolkit/processes/start.h"

using win::Handle;

namespace {

using Words = std::vector<std::string>;

// The arguments for starting a program. 16-bit texts of the caller have been converted to 8-bit
// ones.
struct Child {
  Handle* process;
  uint32_t* id;
  std::string folder;
  Words environment;
  bool hasEnvironment;
  Handle input, output, errors;
  uint32_t flags;
};

template <class Unit>
Words wordsOf(const Unit* const* texts) {
  Words words;
  for (; texts && *texts; texts++) words.push_back(win::narrowOf(*texts));
  return words;
}

bool isConsoleMode(uint32_t flags) {
  if (!(flags & (BTK_SPAWN_CONSOLE | BTK_SPAWN_SHELL))) return true;
  const uint32_t mode = flags & BTK_SPAWN_CONSOLE_MODE;
  return (mode & (mode - 1)) == 0;  // at most one bit may be set
}

btkStart startOf(const Child& child) {
  const auto given = [&](btkSpawnFlag flag, Handle handle) {
    return child.flags & flag ? handle : win::INVALID_HANDLE;
  };
  return {
      .environment = child.hasEnvironment ? &child.environment : nullptr,
      .folder = child.folder.c_str(),
      .group = child.flags & BTK_SPAWN_SAME_GROUP ? btkGroup::Ours : btkGroup::OwnUnlessAtTerminal,
      .streams = {true, given(BTK_SPAWN_INPUT, child.input), given(BTK_SPAWN_OUTPUT, child.output),
                  given(BTK_SPAWN_ERRORS, child.errors)}};
}

btkStatus spawnLine(const Child& child, const std::string& command) {
  const bool byShell = child.flags & BTK_SPAWN_SHELL;
  const bool isOpen = command.starts_with('"') && command.find('"', 1) == command.npos;
  if (command.empty() || (byShell && isOpen) || !isConsoleMode(child.flags)) {
    return BTK_E_INVALID_ARG;
  }
  return btkStartLine(command.c_str(), byShell, startOf(child), child.process, child.id)
             ? BTK_E_OK
             : btk_map_win32_error();
}

btkStatus spawnWords(const Child& child, Words words) {
  if (child.flags & BTK_SPAWN_JOIN) {
    std::string line;
    for (const std::string& word : words) line += (line.empty() ? "" : " ") + word;
    return spawnLine(child, line);
  }
  if (words[0].empty() || !isConsoleMode(child.flags)) return BTK_E_INVALID_ARG;
  if (child.flags & BTK_SPAWN_SHELL) {
    // Run the program through the shell. Its name and its arguments are parameters of this short
    // script, so the shell doesn't interpret them as commands.
    const Words shell = {win::getenv("COMSPEC"), "-c", "\"$0\" \"$@\""};
    words.insert(words.begin(), shell.begin(), shell.end());
  }
  return btkStartWords(words, startOf(child), child.process, child.id) ? BTK_E_OK
                                                                       : btk_map_win32_error();
}

template <class Unit>
Child childOf(Handle* process, uint32_t* id, const Unit* folder, const Unit* const* environment,
              Handle input, Handle output, Handle errors, uint32_t flags) {
  return {process,
          id,
          win::narrowOf(folder),
          wordsOf(environment),
          environment != nullptr,
          input,
          output,
          errors,
          flags};
}

template <class Unit>
btkStatus spawnProgram(const Child& child, const Unit* program, const Unit* const* arguments) {
  if (!program) return BTK_E_INVALID_ARG;
  Words words = wordsOf(arguments);
  words.insert(words.begin(), win::narrowOf(program));
  return spawnWords(child, std::move(words));
}

}  // namespace

bool btk_file_access_check(const char16_t* path, uint32_t rights) {
  uint32_t wanted = 0;
  if (rights & (BTK_MAY_READ | BTK_MAY_ALL)) wanted |= win::TO_READ;
  if (rights & (BTK_MAY_WRITE | BTK_MAY_ALL)) wanted |= win::TO_WRITE;
  if (rights & (BTK_MAY_RUN | BTK_MAY_ALL)) wanted |= win::TO_RUN;
  return win::AccessCheck(path, wanted);
}

btkStatus btk_process_spawn(Handle* process, uint32_t* id, const char* command, const char* folder,
                            btkEnvBlock environment, Handle input, Handle output, Handle errors,
                            uint32_t flags) {
  return spawnLine(childOf(process, id, folder, environment, input, output, errors, flags),
                   win::narrowOf(command));
}

btkStatus btk_process_spawn_w(Handle* process, uint32_t* id, const char16_t* command,
                              const char16_t* folder, btkEnvBlockW environment, Handle input,
                              Handle output, Handle errors, uint32_t flags) {
  return spawnLine(childOf(process, id, folder, environment, input, output, errors, flags),
                   win::narrowOf(command));
}

btkStatus btk_process_spawn_argv(Handle* process, uint32_t* id, const char* program,
                                 const char* const* arguments, const char* folder,
                                 btkEnvBlock environment, Handle input, Handle output,
                                 Handle errors, uint32_t flags) {
  return spawnProgram(childOf(process, id, folder, environment, input, output, errors, flags),
                      program, arguments);
}

btkStatus btk_process_spawn_argv_w(Handle* process, uint32_t* id, const char16_t* program,
                                   const char16_t* const* arguments, const char16_t* folder,
                                   btkEnvBlockW environment, Handle input, Handle output,
                                   Handle errors, uint32_t flags) {
  return spawnProgram(childOf(process, id, folder, environment, input, output, errors, flags),
                      program, arguments);
}
