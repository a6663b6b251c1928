// What this machine is called, where it is in the network, and where its programs are installed.
//
// A question that fails leaves its result as it was, unless it says otherwise.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/win/registry.h"
#include "toolkit/containers/xarray.h"
#include "toolkit/paths/entry.h"
#include "toolkit/strings/string.h"

// ---- The machine

bool btk_machine_type(btkString* type);  // "x64_windows", or what ALT_ZMT or ZEM_MACHINE_TYPE say
bool btk_os_type(btkString* type);
bool btk_computer_name(btkString* name);
bool btk_host_name(btkString* name);  // as the network has it, without its domain
bool btk_host_address(btkString* address);
bool btk_user_name(btkString* name);
bool btk_domain_name(btkString* domain);

enum btkHostNameStatus : int32_t {
  BTK_HOST_NAME_OK = 0,
  BTK_HOST_NAME_UNKNOWN = 1,  // there is none, or the network doesn't know it
  BTK_HOST_NAME_TOO_LONG = 2,
};
// As the network has it: "node7.example.org" on node7.
btkHostNameStatus btk_host_name_canonical(char* buffer, int32_t room);

struct btkHostInfo {
  btkString machineType, address;
  int32_t cores = 0;
  btkString computerName;
  int32_t unused[5] = {};
};
bool btk_host_info(
    btkHostInfo* info);  // false when a name or the address is missing; the rest is there

// Systems by their age: 11 is 10.0, and 12 its server.
bool btk_os_version_class(int* result);
int btk_os_version_class_of(uint32_t major, uint32_t minor, bool isServer);

// ---- Name servers

// From the settings, else from the system's resolver. False when something is missing: what there is stands in the
// results all the same.
bool btk_dns_config(btkString* domain, btkXArray<btkString>* servers);
bool btk_dns_read_params(win::RegistryKey key, btkString* domain, btkXArray<btkString>* servers);
// The lines of a resolv.conf.
bool btk_dns_read_resolver(const btkString& text, btkString* domain, btkXArray<btkString>* servers);
bool btk_reg_query_nonempty(win::RegistryKey key, const char* name, char* buffer, uint32_t* size);

// ---- Files

// Looks in the current project, in Z_REGRES_BIN and in the installation. 0, or 1 when it isn't there.
int btk_find_installed_file(const char* name, btkString* path);

// "bnfs://host:port/C [label]//dir/file" for C:\dir\file.
bool btk_fs_entry_url(const btkFSEntry& entry, btkString* url, bool hasSlash, unsigned port);

// "//server:8080/data", or "/data" on "localhost". Without a port it is -1.
bool btk_split_net_path(const char* text, btkString* host, int* port, btkString* path);
bool btk_split_host_rest(const char* text, btkString* first, btkString* rest);  // at the first ':'

// ---- Into a caller's room: 1, or 0 for a failure. A text that doesn't fit is cut

int btk_get_date(char* buffer, size_t size);  // "2019/01/05  14:03:22"
int btk_get_domain(char* buffer, size_t size);
int btk_get_full_host_name(char* buffer, size_t size);  // without a domain: 0, and "host."
int btk_get_host_name(char* buffer, size_t size);
int btk_get_user_name(char* buffer, size_t size);
int btk_get_temp_dir(char* buffer, size_t size);

btkString btk_empty_text();
