// Names of the operating system, the user and network hosts.
//
// Most results are determined once and then remembered. Only one thread at a time may use these
// functions.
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

int32_t btk_putenv_string(const char* assignment);  // an assignment NAME=value; always returns 0
inline int32_t btk_is_little_endian() { return 1; }
inline bool btk_is_nan(const double* value) { return std::isnan(*value); }

// ---- The user's name, with at most 31 characters

// Returns the user's name, or "nobody" if it is unknown. btk_set_user_name changes the returned
// text in place.
const char16_t* btk_user_name();
const char16_t* btk_user_name_upper();
// Changes the user's name, for this process only, and returns the previous one. Null changes
// nothing.
const char16_t* btk_set_user_name(const char16_t* name);
void btk_login_name(char* name, size_t room);  // "" when the system doesn't know the user

// ---- Hosts

const char16_t* btk_host_name();
const char16_t* btk_display_host();  // the host of the variable DISPLAY, or this one

// Looks up a host and returns a list of its addresses; the first element also has the host's full
// name. The list is valid until 30 other hosts have been looked up. Returns null for an unknown
// host.
const win::AddressRecord* zem_gethostbyname(const char* host);

using btkAddressBytes = uint8_t[32];
// The two functions below get the bytes of the address of a host, or of this machine. They return
// the number of bytes: 4, 16, or 0 if there is no address.
int32_t btk_host_address(const char* host, btkAddressBytes& address);
int32_t btk_own_address(btkAddressBytes& address);
void btk_own_address_text(char* text, size_t room);  // "" when there is no address
void btk_make_sockaddr(const uint8_t* address, int32_t count, win::SocketAddress* result);
