// Inside the library: an open registry key that is closed at the end of its scope.
#pragma once

#include <utility>

#include "toolkit/runtime/table.h"

// An open key has one owner. Moving is the only way to hand it over.
class btkOpenKey {
 public:
  static btkOpenKey open(win::RegistryKey parent, const char* path, uint32_t access) {
    btkOpenKey key;
    // Whatever a failed call left in the key is overwritten, so that the bool test is false and
    // the destructor doesn't close it.
    if (btk_RegOpenKeyExA(parent, path, access, &key.key_) != 0) key.key_ = win::NO_KEY;
    return key;
  }
  static btkOpenKey create(win::RegistryKey parent, const char* path, uint32_t options = 0) {
    btkOpenKey key;
    if (btk_RegCreateKeyExA(parent, path, options, &key.key_) != 0) key.key_ = win::NO_KEY;
    return key;
  }
  // The other object keeps NO_KEY, so its destructor closes nothing. Declaring this constructor
  // also removes copying, which would close a key twice.
  btkOpenKey(btkOpenKey&& other) : key_(std::exchange(other.key_, win::NO_KEY)) {}
  ~btkOpenKey() {
    if (key_ != win::NO_KEY) btk_RegCloseKey(key_);
  }

  explicit operator bool() const { return key_ != win::NO_KEY; }
  win::RegistryKey get() const { return key_; }

 private:
  btkOpenKey() = default;
  win::RegistryKey key_ = win::NO_KEY;
};
