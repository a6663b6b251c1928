/*
 * Keeps a table of product names, which can be changed, and the number of the current product.
 * Numbers from callers pass through rowOf, which turns those outside the table into the last row,
 * so indexing stays in range.
 */
#include "toolkit/services/program_identity.h"

#include <cstdio>

#include "toolkit/text/convert.h"

namespace {

constexpr int32_t kProducts = BTK_UNKNOWN_PRODUCT + 1;

char names[kProducts][64] = {"Product1",  "Product2",  "Product3",  "Product4",  "Product5",
                             "Product6",  "Product7",  "Product8",  "Product9",  "Product10",
                             "Product11", "Product12", "Product13", "Product14", "Unknown"};
int32_t current = BTK_UNKNOWN_PRODUCT;

int32_t rowOf(int32_t product) {
  return product >= 0 && product < kProducts ? product : BTK_UNKNOWN_PRODUCT;
}

}  // namespace

const char* app_name(int32_t product) { return names[rowOf(product)]; }
void set_app_name(int32_t product, const char* name) {
  // A name of more than 63 bytes is cut. Pointers that app_name returned earlier now show the new
  // name.
  snprintf(names[rowOf(product)], sizeof(names[0]), "%s", name);
}
const char* current_app_name() { return app_name(current); }

const char* get_windows7_appid_narrow(int32_t product) {
  static char id[80];
  snprintf(id, sizeof(id), "ZOK.%s", app_name(product));
  return id;
}
const char16_t* get_windows7_appid(int32_t product) {
  static char16_t id[80];
  // This also overwrites the text that an earlier call of the narrow function returned.
  return str_to_wstr(id, get_windows7_appid_narrow(product));
}

void set_window7_appid(int32_t product) { current = rowOf(product); }
