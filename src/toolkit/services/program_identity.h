// The name by which the desktop groups this program's windows: "ZOK." and the name of a product.
//
// Products are numbers from 0 to 14. The last one stands for an unknown product, as does any number
// outside this range.
#pragma once

#include <cstdint>

inline constexpr int32_t BTK_UNKNOWN_PRODUCT = 14;

const char* app_name(int32_t product);
void set_app_name(int32_t product, const char* name);
const char* current_app_name();

// The results are valid until the next call.
const char16_t* get_windows7_appid(int32_t product);
const char* get_windows7_appid_narrow(int32_t product);

// Makes `product` the current one. This system's desktops need nothing else.
void set_window7_appid(int32_t product);
