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
// Writes the full name of this host to `buffer`, which has `room` bytes: "node7.example.org" for
// the host node7. Returns BTK_HOST_NAME_OK, BTK_HOST_NAME_UNKNOWN, or BTK_HOST_NAME_TOO_LONG if the
// name doesn't fit.
btkHostNameStatus btk_host_name_canonical(char* buffer, int32_t room);

struct btkHostInfo {
  btkString machineType, address;
  int32_t cores = 0;
  btkString computerName;
  int32_t unused[5] = {};
};
// Describes this machine: sets all members of `info`. Returns false when the computer's name or
// address is missing; the other members are set nevertheless.
bool btk_host_info(btkHostInfo* info);

// Sets `result` to a number for the version of the operating system. Newer versions have higher
// numbers: 11 stands for version 10.0, and 12 for its server edition. Returns false if the version
// can't be found out.
bool btk_os_version_class(int* result);
int btk_os_version_class_of(uint32_t major, uint32_t minor, bool isServer);

// ---- Name servers

// Gets this machine's domain and the addresses of its name servers, from the registry or else from
// the system's resolver (resolv.conf). Returns false if something is missing; the other results are
// set nevertheless.
bool btk_dns_config(btkString* domain, btkXArray<btkString>* servers);
bool btk_dns_read_params(win::RegistryKey key, btkString* domain, btkXArray<btkString>* servers);
// Reads the domain and the name servers from `text`, which is the contents of a resolv.conf file.
// Returns false if either is missing.
bool btk_dns_read_resolver(const btkString& text, btkString* domain, btkXArray<btkString>* servers);
bool btk_reg_query_nonempty(win::RegistryKey key, const char* name, char* buffer, uint32_t* size);

// ---- Files

// Finds a file of the installation by its name. Searches first the files of the development project
// that the environment variable Z_CURR_PROJ names, then the folder in Z_REGRES_BIN, and then the
// installation itself. Returns 0, or 1 when the file isn't found.
int btk_find_installed_file(const char* name, btkString* path);

// Makes the URL of a file, by which other hosts can refer to it: "bnfs://host:port/C
// [label]//dir/file" for C:\dir\file, where "label" is the name of the disk. With `hasSlash`, a '/'
// is added at the end. Returns false if the path isn't absolute.
bool btk_fs_entry_url(const btkFSEntry& entry, btkString* url, bool hasSlash, unsigned port);

// Splits a path such as "//server:8080/data" into host, port and path. For "/data" the host is
// "localhost". `port` is -1 if the text contains none. Returns false if the text isn't such a path.
bool btk_split_net_path(const char* text, btkString* host, int* port, btkString* path);
// Splits a text at the first ':' into the parts before and after it. Returns false if there is
// nothing after a ':'.
bool btk_split_host_rest(const char* text, btkString* first, btkString* rest);

// ---- Results in a buffer of the caller
//
// The functions below return 1 on success, otherwise 0. A text that doesn't fit is cut.

int btk_get_date(char* buffer, size_t size);  // "2019/01/05  14:03:22"
int btk_get_domain(char* buffer, size_t size);
int btk_get_full_host_name(char* buffer, size_t size);  // without a domain, returns 0 and "host."
int btk_get_host_name(char* buffer, size_t size);
int btk_get_user_name(char* buffer, size_t size);
int btk_get_temp_dir(char* buffer, size_t size);

btkString btk_empty_text();
