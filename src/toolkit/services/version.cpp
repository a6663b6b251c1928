#include "toolkit/services/version.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "platform/plat/ascii.h"
#include "platform/plat/lasting.h"
#include "toolkit/runtime/table.h"
#include "toolkit/services/named_functions.h"

// Values that can be changed in the finished library file. The marks "$#..." at their start make
// them easy to find there, and the arrays have room for longer values.
char btkDateCodeMark[24] = "$#797307#2019010";
char btkCodeNameMark[24] = "$#797317#U450";
char btkReleaseMark[80] = "$#797328#6.0.0.0";
char btkVersionMark[72] = "$#797308#Version P-60-31";

namespace {

const char* valueOf(const char* mark) { return mark + strlen("$#797307#"); }

// The names of builds, the newest build first. A date code such as 2019010 consists of the year,
// the week and a digit. Each row contains the date code of the newest build with that name. Older
// builds have the same name, down to the date code in the next row.
const struct {
  int32_t dateCode;
  const char* name;
} builds[] = {
    {2019000, "6.0.0.0"},    {2018100, "5.0.1.0"}, {2018050, "5.0.0.0"}, {2018030, "U440"},
    {2017350, "U430"},       {2016400, "B000"},    {2015400, "F000"},    {2014400, "M030"},
    {2013400, "M020"},       {2012400, "M010"},    {2012100, "C010"},    {2011520, "C000"},
    {2011400, "Unreleased"},
};

constexpr int32_t kNewestRelease = 36;
using ReleaseNames = std::array<char[24], kNewestRelease + 1>;

const ReleaseNames& releaseNames() {
  static const ReleaseNames names = [] {
    ReleaseNames made;
    for (int32_t i = 0; i <= kNewestRelease; i++) snprintf(made[i], sizeof(made[i]), "%d", i);
    for (int32_t unused : {0, 22}) strcpy(made[unused], "Illegal External Version");
    return made;
  }();
  return names;
}

const struct {
  int32_t code;
  const char* name;
} machineTypes[] = {
    {1, "vax"},         {3, "sun386"},       {4, "nec"},          {21, "nec_risc"},
    {5, "apollo"},      {7, "decstation"},   {8, "hp300"},        {9, "ibm_ps2"},
    {10, "ibm_rt"},     {11, "tek"},         {12, "hp800"},       {13, "mitsubishi"},
    {14, "ibm_rs6000"}, {16, "dg"},          {17, "i486"},        {18, "sun3"},
    {19, "sun4"},       {22, "mips_risc"},   {25, "m88k"},        {26, "alpha_vms"},
    {24, "alpha_unix"}, {27, "alpha_nt"},    {29, "x86_windows"}, {28, "r4000_nt"},
    {30, "hitachi"},    {32, "power_nt"},    {33, "nec_mips"},    {34, "x86_linux"},
    {35, "ia64_nt"},    {36, "x64_windows"}, {37, "x64_linux"},   {38, "apple_osx"},
};

struct {
  int32_t first = 0, second = 0;
  const char* text = "";
  const char* extra = "";
} stamp;

}  // namespace

// ---- This build

const char* version_text() {
  const char name[] = "IsAccuracyStore";
  if (!zem_is_bound(name)) return build_id();
  const bool isExact = reinterpret_cast<int32_t (*)()>(zem_call(name))() != 0;
  return isExact ? build_id() : version_text_full();
}
const char* version_text_full() { return valueOf(btkVersionMark); }
const char* build_id() { return version_text_full() + strlen("Version "); }
const char* build_datecode() { return btk_normal_datecode(valueOf(btkDateCodeMark)); }

const char* version_datecode_text() {
  static plat::Lasting<std::string> text([] { return std::string("370") + build_datecode(); });
  return text->c_str();
}
int32_t machine_type_code() { return 36; }

int32_t get_version_info(btkVersionInfo* info) {
  const char* const release = valueOf(btkReleaseMark);
  int32_t parts[4];
  if (sscanf(release, "%d.%d.%d.%d", &parts[0], &parts[1], &parts[2], &parts[3]) != 4) return 0;
  if (!info) return 1;
  const char* const tag = strchr(release, '_');
  info->isFilled = 1;
  memcpy(info->parts, parts, sizeof(parts));
  snprintf(info->tag, sizeof(info->tag), "%s", tag ? tag + 1 : "");
  snprintf(info->text, sizeof(info->text), "%s", version_text());
  return 1;
}

// ---- Date codes
//
// A date code has the form YYWW, YYWWS, YYYYWW or YYYYWWS: year, week, and a digit that counts the
// builds of that week.

const char* btk_normal_datecode(const char* code) {
  static thread_local char normal[16];
  const char invalid[] = "INVALID";
  const size_t length = strlen(code);
  if (length < 4 || length > 7 || strspn(code, "0123456789") != length)
    return strcpy(normal, invalid);
  int32_t number = atoi(code);
  int32_t build = 0;
  if (length % 2 == 1) {
    build = number % 10;
    number /= 10;
  }
  const int32_t week = number % 100;
  int32_t year = number / 100;
  if (length < 6) year += year >= 85 ? 1900 : 2000;
  if (year < 1985 || year > 2084 || !datecode_week_valid(week)) return strcpy(normal, invalid);
  snprintf(normal, sizeof(normal), "%04d%02d%1d", year, week, build);
  return normal;
}

int32_t datecode_week_valid(int32_t week) { return week >= 0 && week <= 53; }

const char* datecode_release_name(int32_t dateCode) {
  const char* name = valueOf(btkCodeNameMark);
  for (const auto& build : builds) {
    if (build.dateCode < dateCode) break;
    name = build.name;
  }
  return name;
}

const char* datecode_release_text(const char* dateCode) {
  if (!dateCode || !*dateCode) return valueOf(btkReleaseMark);
  return datecode_release_name(atoi(dateCode));
}

// ---- Releases and machines

const char* release_name_of_number(int32_t release) {
  return release >= 0 && release <= kNewestRelease ? releaseNames()[release] : nullptr;
}

int32_t release_number_of_name(const char* name) {
  int32_t release = kNewestRelease;
  while (release > 0 && !plat::IsSameIgnoringCase(name, releaseNames()[release])) release--;
  return release;
}

const char* newest_release_number_text() { return "36"; }

const char* machine_type_name(int32_t machineType) {
  if (const char* name = btk_getenv("ALT_ZMT")) return name;
  for (const auto& type : machineTypes) {
    if (type.code == machineType) return type.name;
  }
  return "";
}

// ---- Values stored for a program

void vstamp_set(int32_t first, int32_t second, const char* text) {
  stamp.first = first;
  stamp.second = second;
  stamp.text = text;
}
void vstamp_set_extra(const char* text) { stamp.extra = text; }
int32_t vstamp_get_first() { return stamp.first; }
int32_t vstamp_get_second() { return stamp.second; }
const char* vstamp_get_text() { return stamp.text; }
const char* vstamp_get_extra() { return stamp.extra; }
