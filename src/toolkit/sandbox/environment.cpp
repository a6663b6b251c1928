/*
 * Keeps the variables in a map with UTF-8 names and values, guarded by the structure's lock.
 * Lookups copy a found value into a set, so the returned pointer stays valid after the variable is
 * changed or removed. btkSbEnvWrite joins the map into one string, whose entries btkSbEnvRead
 * passes to btkSbEnvPut one by one.
 */
#include "toolkit/sandbox/environment.h"

#include <cerrno>
#include <optional>

#include "platform/plat/text.h"

namespace {

// The caller must hold the lock.
std::optional<std::string> valueOf(btkSbEnvironment& environment, const std::string& name) {
  const auto found = environment.values.find(name);
  if (found == environment.values.end()) return {};
  return found->second;
}

}  // namespace

const char* btkSbEnvFind(btkSbEnvironment& environment, const char* name) {
  const std::lock_guard lock(environment.lock);
  const auto value = valueOf(environment, name ? name : "");
  return value ? environment.texts.insert(*value).first->c_str() : nullptr;
}

const char16_t* btkSbEnvFind(btkSbEnvironment& environment, const char16_t* name) {
  const std::lock_guard lock(environment.lock);
  const auto value = valueOf(environment, name ? plat::ToUtf8(name) : "");
  return value ? environment.wideTexts.insert(plat::ToUtf16(*value)).first->c_str() : nullptr;
}

int btkSbEnvPut(btkSbEnvironment& environment, const char* assignment) {
  const std::string text = assignment ? assignment : "";
  const size_t end = text.find('=');
  // "=x" and "x" are refused, as is null, but "A=b=c" sets A to "b=c".
  if (end == 0 || end == text.npos) return errno = EINVAL;
  const std::lock_guard lock(environment.lock);
  const std::string name = text.substr(0, end), value = text.substr(end + 1);
  if (value.empty()) {
    environment.values.erase(name);
  } else {
    environment.values[name] = value;
  }
  return 0;
}

std::string btkSbEnvWrite(btkSbEnvironment& environment) {
  const std::lock_guard lock(environment.lock);
  std::string entries;
  for (const auto& [name, value] : environment.values) {
    entries += name + "=" + value;
    entries += '\0';
  }
  return entries;
}

void btkSbEnvRead(btkSbEnvironment& environment, const std::string& entries) {
  // Variables that the entries don't name stay as they are, and text after the last zero byte is
  // ignored. btkSbEnvPut takes the lock, so it must not be held here.
  for (size_t at = 0, end; (end = entries.find('\0', at)) != entries.npos; at = end + 1) {
    btkSbEnvPut(environment, entries.c_str() + at);
  }
}
