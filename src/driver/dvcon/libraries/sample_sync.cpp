// For tests: a library that copies models to the disk, like that of a data-management system. It
// writes a journal into the folder of the models, SYNC_FOLDER. SYNC_FAULT selects a way in which it
// fails.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#define EXPORT(type, name) extern "C" __attribute__((visibility("default"))) type name

namespace {

char fault[] = "The vault is closed";
std::string localFile;

std::string setting(const char* name) {
  const char* value = getenv(name);
  return value ? value : "";
}

void note(const std::string& step) {
  FILE* journal = fopen((setting("SYNC_FOLDER") + "journal").c_str(), "a");
  fprintf(journal, "%s, ", step.c_str());
  fclose(journal);
}

}  // namespace

EXPORT(int, Worker_initialize)(int version, void*, void** context, char**, char** message) {
  note("start " + std::to_string(version));
  *context = fault;
  *message = fault;
  return setting("SYNC_FAULT") == "start" ? 0 : 1;
}

// Stores the path of a copied model in `local`. `source` begins with the model's name, as in
// "part.prt:WkSp:...". Returns 1, or -1 with an error message in `message`.
EXPORT(int, Worker_sync_model)
(const char* source, char** local, void**, void* context, char** message) {
  const std::string name(source, strcspn(source, ":"));
  note("open " + name);
  if (context != fault || setting("SYNC_FAULT") == "open") {
    *message = fault;
    return -1;
  }
  localFile = setting("SYNC_FOLDER") + name;
  if (setting("SYNC_FAULT") != "no file") *local = localFile.data();
  return 1;
}

#ifdef WITH_PACKAGES
// Copies the models of a package. Beside each but the second one is a text.
EXPORT(int, Worker_sync_models)
(const char* source, const char* const* models, int count, char*** updated, char** local, void*,
 char**) {
  char** next = *updated = static_cast<char**>(calloc(2 * count + 1, sizeof(char*)));
  for (int i = 0; i < count; i++) {
    if (i != 1) *next++ = strdup((std::string(models[i]) + ".txt").c_str());
    next++;
  }
  localFile = setting("SYNC_FOLDER") + std::string(source, strcspn(source, ":"));
  *local = localFile.data();
  return 1;
}
#endif

#ifndef WITHOUT_CLEAN
EXPORT(void, Worker_clean_model)(void*, char**) { note("close"); }
#endif

EXPORT(void, Worker_terminate)(void*, char**) { note("end"); }
