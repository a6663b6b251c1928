// The name by which the desktop groups this program's windows: "ZOK." and the name of a product.
// Only programs outside the repository use this header.
//
// Products are numbers from 0 to 14. The last one stands for an unknown product, as does any number
// outside this range.
#pragma once

#include <cstdint>

inline constexpr int32_t BTK_UNKNOWN_PRODUCT = 14;

const char* app_name(int32_t product);
void set_app_name(int32_t product, const char* name);
const char* current_app_name();

// Returns the name by which the desktop groups the windows of a product: "ZOK." and the product's
// name. `product` is a number from 0 to 14; any other number counts as 14, the unknown product. The
// text is valid until the next call.
const char16_t* get_windows7_appid(int32_t product);
const char* get_windows7_appid_narrow(int32_t product);

// Makes `product` the current one, whose name current_app_name returns. The desktop isn't told,
// since this system's desktops don't need that.
void set_window7_appid(int32_t product);
