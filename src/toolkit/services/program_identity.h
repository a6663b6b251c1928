// The name that this program has on the desktop, so that its windows belong together: "ZOK." and a product's name.
//
// Products are numbers from 0 to 14; the last stands for an unknown one, as does any other number.
#pragma once

#include <cstdint>

inline constexpr int32_t BTK_UNKNOWN_PRODUCT = 14;

const char* app_name(int32_t product);
void set_app_name(int32_t product, const char* name);
const char* current_app_name();

// Until the next call.
const char16_t* get_windows7_appid(int32_t product);
const char* get_windows7_appid_narrow(int32_t product);

void set_window7_appid(
    int32_t product);  // becomes the current one. Desktops here don't ask for more
