// Names and network address of this machine, and the places where its programs are installed.
//
// If a function fails, its result is unchanged, unless a comment says otherwise.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/win/registry.h"
#include "toolkit/containers/xarray.h"
#include "toolkit/paths/entry.h"
#include "toolkit/strings/string.h"

// ---- The machine

bool btk_machine_type(btkString* type);  // "x64_windows", unless ALT_ZMT or ZEM_MACHINE_TYPE is set
bool btk_os_type(btkString* type);
bool btk_computer_name(btkString* name);
bool btk_host_name(btkString* name);  // the network's name for this host, without the domain
bool btk_host_address(btkString* address);
bool btk_user_name(btkString* name);
bool btk_domain_name(btkString* domain);

enum btkHostNameStatus : int32_t {
  BTK_HOST_NAME_OK = 0,
  BTK_HOST_NAME_UNKNOWN = 1,  // there is no name, or the network doesn't know it
  BTK_HOST_NAME_TOO_LONG = 2,
};
// Gets the full name of this host: "node7.example.org" for node7.
btkHostNameStatus btk_host_name_canonical(char* buffer, int32_t room);

struct btkHostInfo {
  btkString machineType, address;
  int32_t cores = 0;
  btkString computerName;
  int32_t unused[5] = {};
};
// Returns false when the computer's name or address is missing; the other fields are set
// nevertheless.
bool btk_host_info(btkHostInfo* info);

// Gets a number for the version of the operating system. Newer versions have higher numbers: 11 for
// 10.0, and 12 for its server edition.
bool btk_os_version_class(int* result);
int btk_os_version_class_of(uint32_t major, uint32_t minor, bool isServer);

// ---- Name servers

// Reads the domain and the name servers from the settings, or else from the system's resolver.
// Returns false if something is missing; the other results are set nevertheless.
bool btk_dns_config(btkString* domain, btkXArray<btkString>* servers);
bool btk_dns_read_params(win::RegistryKey key, btkString* domain, btkXArray<btkString>* servers);
// `text` is the contents of a resolv.conf file.
bool btk_dns_read_resolver(const btkString& text, btkString* domain, btkXArray<btkString>* servers);
bool btk_reg_query_nonempty(win::RegistryKey key, const char* name, char* buffer, uint32_t* size);

// ---- Files

// Searches the current project, the folder Z_REGRES_BIN and the installation. Returns 0, or 1 when
// the file isn't found.
int btk_find_installed_file(const char* name, btkString* path);

// Makes "bnfs://host:port/C [label]//dir/file" from C:\dir\file.
bool btk_fs_entry_url(const btkFSEntry& entry, btkString* url, bool hasSlash, unsigned port);

// Splits "//server:8080/data". For "/data" the host is "localhost". `port` is -1 if there is none.
bool btk_split_net_path(const char* text, btkString* host, int* port, btkString* path);
// Splits at the first ':'.
bool btk_split_host_rest(const char* text, btkString* first, btkString* rest);

// ---- Results in a buffer of the caller. Return 1 on success, else 0. A text that doesn't fit is
// cut

int btk_get_date(char* buffer, size_t size);  // "2019/01/05  14:03:22"
int btk_get_domain(char* buffer, size_t size);
int btk_get_full_host_name(char* buffer, size_t size);  // without a domain, returns 0 and "host."
int btk_get_host_name(char* buffer, size_t size);
int btk_get_user_name(char* buffer, size_t size);
int btk_get_temp_dir(char* buffer, size_t size);

btkString btk_empty_text();
