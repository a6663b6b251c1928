// What the system, its user and other hosts are called.
//
// Each answer is found once and kept. For one thread at a time.
#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>

#include "platform/win/socket.h"
#include "platform/win/system.h"

// ---- The system

inline bool btk_is_win9x() { return false; }
bool btk_is_vista_or_later();
bool btk_is_win7_or_later();
uint32_t btk_windows_release_id();

struct btkPlatformDescription {
  char name[260];     // "Windows 10"
  char version[260];  // "10.0"
  char build[260];
  char reserved[260];
  char processor[260];
};
static_assert(sizeof(btkPlatformDescription) == 1300);
const btkPlatformDescription* btk_platform_description();
const char* btk_windows_name(const win::SystemVersion& version);

int32_t btk_putenv_string(const char* assignment);  // NAME=value; 0
inline int32_t btk_is_little_endian() { return 1; }
inline bool btk_is_nan(const double* value) { return std::isnan(*value); }

// ---- Its user, in at most 31 units

const char16_t*
btk_user_name();  // "nobody" when nobody knows. Where it is, a new name takes its place
const char16_t* btk_user_name_upper();
const char16_t* btk_set_user_name(const char16_t* name);  // the one before; null changes nothing
void btk_login_name(char* name, size_t room);             // "" when the system doesn't know

// ---- Hosts

const char16_t* btk_host_name();
const char16_t* btk_display_host();  // of DISPLAY, else this one

// All addresses, with the full name in the first record. They stay until 30 other hosts have been looked up. Null
// when nobody knows the host.
const win::AddressRecord* zem_gethostbyname(const char* host);

// The bytes of an address: 4, 16, or 0 when there is none.
using btkAddressBytes = uint8_t[32];
int32_t btk_host_address(const char* host, btkAddressBytes& address);
int32_t btk_own_address(btkAddressBytes& address);
void btk_own_address_text(char* text, size_t room);  // "" when there is none
void btk_make_sockaddr(const uint8_t* address, int32_t count, win::SocketAddress* result);
