/*
 * Keeps two tables in the registry, the ports by program and version and the servers by program
 * alone. Whether a server runs is told by a named mutex instead, which the system removes when its
 * process ends, even by a crash. To register, reg_pmap_set_low takes the MapLock, looks for a
 * running server, and lets `enter` create the mutex and write both tables. Releasing drops the
 * mutex and the server's entry, and unsetting deletes the port as well.
 */
#include "toolkit/services/port_map.h"

#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "platform/plat/lasting.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/services/open_key.h"
#include "toolkit/services/settings.h"

namespace {

const char kPorts[] = "Software\\ZOK\\volatile_portmap";
const char kServers[] = "Software\\ZOK\\pmap_mutex_list";

// Protects `marks`. A server is identified by two numbers, a program and its version. While it
// runs, a system mutex named "PROGRAM:VERSION" exists, by which other processes see that. `marks`
// contains these mutexes of this process. They are never locked.
constinit std::mutex marksLock;
plat::Lasting<std::map<std::pair<int32_t, int32_t>, win::Handle>> marks;

std::string markOf(int32_t program, int32_t version) {
  return std::to_string(program) + ":" + std::to_string(version);
}
// Program 5 in version 2 has the mutex "5:2" and the port entry "rpc:5:2".
std::string portOf(int32_t program, int32_t version) { return "rpc:" + markOf(program, version); }

bool isServed(int32_t program, int32_t version) {
  // This succeeds while any process has the mutex open, including this one. The handle is closed
  // at once, since keeping it would make the server look alive.
  const win::Handle mark = OpenMutex_AW(markOf(program, version).c_str());
  if (mark == win::NO_HANDLE) return false;
  btk_CloseHandle(mark);
  return true;
}

bool setMark(int32_t program, int32_t version) {
  const win::Handle mark = CreateMutex_AW(false, markOf(program, version).c_str());
  if (mark == win::NO_HANDLE) return false;
  const std::lock_guard guard(marksLock);
  // If this process has marked the server before, the new handle refers to the same mutex. The one
  // in `marks` keeps it alive, so the second is closed.
  if (!marks->try_emplace({program, version}, mark).second) btk_CloseHandle(mark);
  return true;
}

void dropMark(int32_t program, int32_t version) {
  const std::lock_guard guard(marksLock);
  const auto mark = marks->find({program, version});
  // The mark of another process isn't in `marks`, so it can't be dropped from here.
  if (mark == marks->end()) return;
  btk_CloseHandle(mark->second);
  marks->erase(mark);
}

// The registry contains the ports of running servers. An object of this class is held while they
// are changed, so that only one process at a time does that.
class MapLock {
 public:
  MapLock() : mutex_(CreateMutex_AW(false, "ZOK_PORTMAP_MUTEX")) {
    // The wait also ends when the owner dies without releasing the mutex, so a crashed process
    // doesn't block the others.
    if (mutex_ != win::NO_HANDLE) win::WaitForSingleObject(mutex_, win::FOREVER);
  }
  ~MapLock() {
    if (mutex_ == win::NO_HANDLE) return;
    // Must come before closing, because closing a handle doesn't give up the ownership.
    win::ReleaseMutex(mutex_);
    btk_CloseHandle(mutex_);
  }
  MapLock(const MapLock&) = delete;

 private:
  win::Handle mutex_;
};

// On failure `*port` may have been overwritten, for example by a value of another type, so it
// counts only if the result is true.
bool readPort(const btkOpenKey& key, const std::string& name, int32_t* port) {
  uint32_t type = 0;
  uint32_t size = sizeof(*port);
  return btk_RegQueryValueExA(key.get(), name.c_str(), &type, port, &size) == 0 &&
         type == win::REGISTRY_NUMBER;
}

bool writePort(const btkOpenKey& key, const std::string& name, int32_t port) {
  return btk_RegSetValueExA(key.get(), name.c_str(), win::REGISTRY_NUMBER, &port, sizeof(port)) ==
         0;
}

btkOpenKey openMap(const char* path) {
  // Opens the key or creates it if it is missing, so even a lookup may create it. A volatile key
  // isn't kept on disk.
  return btkOpenKey::create(reg_default_root(), path, win::VOLATILE_KEY);
}

// Marks the server, then writes both tables. If a write fails, the steps before it are taken back.
bool enter(const btkOpenKey& ports, int32_t program, int32_t version, int32_t port) {
  const btkOpenKey servers = openMap(kServers);
  if (!servers || !setMark(program, version)) return false;
  // The version isn't part of this name, so all versions of a program share one entry, which has
  // the port that was set last.
  const std::string name = std::to_string(program);
  if (writePort(servers, name, port)) {
    if (writePort(ports, portOf(program, version), port)) return true;
    btk_RegDeleteValueA(servers.get(), name.c_str());
  }
  dropMark(program, version);
  return false;
}

}  // namespace

int32_t reg_pmap_set_low(int32_t program, int32_t version, int32_t /*protocol*/, int32_t port,
                         uint32_t access) {
  win::RegistryKey root;
  if (!reg_maker_root(access, &root)) return 0;
  const btkOpenKey ports = openMap(kPorts);
  if (!ports) return 0;
  // Taken before the port is read, so that two servers starting together can't both find the place
  // free. It is held until `enter` is done.
  const MapLock lock;
  int32_t before;
  // A port alone doesn't prevent registration: it may be left from a server that has ended, and is
  // then replaced.
  if (readPort(ports, portOf(program, version), &before) && isServed(program, version)) return 0;
  return enter(ports, program, version, port);
}

int32_t reg_pmap_release_low(int32_t program, int32_t version, uint32_t access) {
  win::RegistryKey root;
  if (!reg_maker_root(access, &root)) return 0;
  if (const btkOpenKey servers = openMap(kServers)) {
    btk_RegDeleteValueA(servers.get(), std::to_string(program).c_str());
  }
  // Must be asked before dropMark, which may remove the very mutex that this looks for.
  const bool wasServed = isServed(program, version);
  dropMark(program, version);
  return wasServed;
}

int32_t reg_pmap_unset_low(int32_t program, int32_t version, uint32_t access) {
  // The result doesn't matter, since the port of a server that has already ended is to be deleted
  // too.
  reg_pmap_release(program, version);
  win::RegistryKey root;
  if (!reg_maker_root(access, &root)) return 0;
  const btkOpenKey ports = openMap(kPorts);
  return ports && btk_RegDeleteValueA(ports.get(), portOf(program, version).c_str()) == 0;
}

int32_t reg_pmap_getport_low(int32_t program, int32_t version, int32_t /*protocol*/,
                             uint32_t access) {
  win::RegistryKey root;
  if (!reg_maker_root(access, &root)) return 0;
  const btkOpenKey ports = openMap(kPorts);
  int32_t port = 0;
  // The mutex isn't consulted, so the port of a server that has ended is still returned until it
  // is replaced or unset.
  return ports && readPort(ports, portOf(program, version), &port) ? port : 0;
}

int32_t reg_pmap_set(int32_t program, int32_t version, int32_t protocol, int32_t port) {
  return reg_pmap_set_low(program, version, protocol, port, kAllAccess);
}
int32_t reg_pmap_unset(int32_t program, int32_t version) {
  return reg_pmap_unset_low(program, version, kAllAccess);
}
int32_t reg_pmap_getport(int32_t program, int32_t version, int32_t protocol) {
  return reg_pmap_getport_low(program, version, protocol, kAllAccess);
}
int32_t reg_pmap_release(int32_t program, int32_t version) {
  return reg_pmap_release_low(program, version, kAllAccess);
}
