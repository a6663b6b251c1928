/*
 * Finds the crypto library at run time and hands out its functions by name. The module is kept in
 * one static variable under a mutex, so threads that need it at the same time load it once. Each
 * lookup goes through crypto_lib_load, which tries the candidates in order and seeds the random
 * number generator before it keeps a module. btkCrypto fills its table from these lookups once and
 * then answers from the table.
 */
#include "toolkit/crypto/library.h"

#include <mutex>
#include <random>
#include <string>
#include <vector>

#include "toolkit/runtime/system_calls.h"
#include "toolkit/services/environment.h"

namespace {

std::mutex lock;
win::Module library = win::NO_MODULE;

// The address of a variable of this module tells which module it is. The result keeps its last
// backslash, so "C:\\app\\x.dll" gives "C:\\app\\". A name without a backslash gives an empty
// text, as npos + 1 is 0.
std::string folderOfThisModule() {
  char path[1024];
  const uint32_t length = GetModuleFileName_AW(win::ModuleOf(&library), path, sizeof(path));
  // A length that reaches the size of the buffer means that the path was cut off, so it isn't
  // used.
  if (length == 0 || length >= sizeof(path)) return "";
  const std::string name(path, length);
  return name.substr(0, name.rfind('\\') + 1);
}

std::string folderOfInstallation() {
  btkString folder;
  if (!btk_env_get("ZEM_DIRECTORY", &folder)) return "";
  return std::string(folder.c_str()) + "\\" + btk_current_machine_type() + "\\lib\\";
}

std::vector<std::string> candidates() {
  std::vector<std::string> names;
  for (const std::string& folder : {folderOfThisModule(), folderOfInstallation()}) {
    // Without a folder the bare file name would be left, which the system would look for in its
    // own search path.
    if (folder.empty()) continue;
    names.push_back(folder + "cryptomtz.dll");
    names.push_back(folder + "cryptomt.dll");
  }
  names.insert(names.end(), {"libcrypto.so.3", "libcrypto.so.1.1"});
  return names;
}

// Adds random data to the random number generator of the library. The library also collects random
// data itself, so this can't weaken the generator. Returns false if the library has no function for
// this.
bool seed(win::Module module) {
  const auto randSeed =
      reinterpret_cast<void (*)(const void*, int)>(win::GetProcAddress(module, "RAND_seed"));
  if (!randSeed) return false;
  std::random_device source;
  unsigned bytes[256];
  for (unsigned& word : bytes) word = source();
  randSeed(bytes, sizeof(bytes));
  return true;
}

void* functionOf(const char* prefix, const char* name) {
  const win::Module module = crypto_lib_load();
  if (module == win::NO_MODULE) return nullptr;
  return win::GetProcAddress(module, (std::string(prefix) + name).c_str());
}

template <class Function>
bool bind(const char* prefix, const char* name, Function** function) {
  *function = reinterpret_cast<Function*>(functionOf(prefix, name));
  return *function;
}

}  // namespace

win::Module crypto_lib_load() {
  const std::lock_guard guard(lock);
  // Only success is remembered. While `library` is NO_MODULE, each call goes through the
  // candidates again.
  if (library != win::NO_MODULE) return library;
  for (const std::string& name : candidates()) {
    const win::Module module = win::LoadLibraryA(name.c_str());
    if (module == win::NO_MODULE) continue;
    if (seed(module))
      library = module;
    else
      win::FreeLibrary(module);
    break;
  }
  return library;
}

void* crypto_rsa_func(const char* name) { return functionOf("RSA_", name); }
void* crypto_bn_func(const char* name) { return functionOf("BN_", name); }

bool crypto_rsa_bind() { return btkCrypto(); }

const btkCryptoCalls* btkCrypto() {
  static btkCryptoCalls calls;
  // The initialization runs once, even if several threads arrive together. It stops at the first
  // missing function, and a table with gaps is never handed out. Unlike in crypto_lib_load, a
  // failure is final here.
  static const bool isComplete =
      bind("RSA_", "new", &calls.RSA_new) && bind("RSA_", "free", &calls.RSA_free) &&
      bind("RSA_", "size", &calls.RSA_size) &&
      bind("RSA_", "public_encrypt", &calls.RSA_public_encrypt) &&
      bind("RSA_", "private_decrypt", &calls.RSA_private_decrypt) &&
      bind("RSA_", "set0_key", &calls.RSA_set0_key) &&
      bind("RSA_", "set0_factors", &calls.RSA_set0_factors) &&
      bind("RSA_", "set0_crt_params", &calls.RSA_set0_crt_params) &&
      bind("BN_", "dec2bn", &calls.BN_dec2bn) && bind("BN_", "bin2bn", &calls.BN_bin2bn) &&
      bind("BN_", "free", &calls.BN_free);
  return isComplete ? &calls : nullptr;
}
