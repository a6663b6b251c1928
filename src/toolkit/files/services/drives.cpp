#include "toolkit/files/services/drives.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "platform/plat/text.h"
#include "platform/win/volume.h"
#include "toolkit/files/listing.h"
#include "toolkit/memory/array.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/controller.h"

namespace {

constexpr int32_t kNoDrive = 4, kRemovable = 2, kRemote = 4;
constexpr int32_t kOtherMedium = 11;

std::u16string rootOf(char letter) { return {static_cast<char16_t>(letter), u':', u'\\'}; }

int32_t typeOf(char letter) {
  return static_cast<int32_t>(btk_GetDriveTypeW(rootOf(letter).c_str()));
}

template <size_t room>
void give(const char16_t* text, char (&field)[room]) {
  field[plat::ToUtf8(text).copy(field, room - 1)] = 0;
}

}  // namespace

int32_t get_drive_info(char letter, win32_drive_info* info, bool force) {
  return get_win32_drive_info(letter, info, force);
}

int32_t get_win32_drive_info(char letter, win32_drive_info* info, bool force) {
  int32_t status = 0;
  const auto ask = [&] { status = get_win32_drive_info_low(letter, info, force); };
  btkSbCall("get_win32_drive_info", ask, [&](btkSbRecord& record) {
    record.same("drive", letter);
    record.optionalBlock(info, sizeof(*info));
    record.number(status);
    record.errors();
  });
  return status;
}

int32_t get_win32_drive_info_low(char letter, win32_drive_info* info, bool force) {
  *info = {};
  const int32_t type = typeOf(letter);
  char16_t label[260] = u"", fileSystem[32] = u"";
  const bool isAsked = force || (type != kRemovable && type != kRemote);
  if (isAsked && btk_GetVolumeInformationW(rootOf(letter).c_str(), label, std::size(label), nullptr,
                                           fileSystem, std::size(fileSystem))) {
    give(fileSystem, info->fileSystem);
  }
  if (type == win::DRIVE_UNKNOWN) return kNoDrive;
  if (type == kRemovable) {
    info->mediaType = get_removable_media_type(letter);
    info->formFactor = media_form_factor(info->mediaType);
  } else {
    give(label, info->label);
  }
  info->letter = letter;
  info->driveType = type;
  return 0;
}

int32_t get_removable_media_type(char letter) {
  return typeOf(letter) == kRemovable ? kOtherMedium : 0;
}

int32_t media_form_factor(int32_t media) {
  constexpr int32_t kFactors[] = {-1, 5, 3, 3, 3, 3, 5, 5, 5, 5, 5, -1,
                                  -1, 3, 3, 5, 5, 3, 3, 5, 3, 3, 8};
  return media >= 0 && media < std::ssize(kFactors) ? kFactors[media] : -1;
}

int32_t list_visible_drives(win32_drive_info** drives) {
  if (!drives) return 0;
  const uint32_t visible = btk_GetLogicalDrives() & ~pfafs_drive_policy_mask(0);
  for (char letter = 'A'; letter <= 'Z'; letter++) {
    win32_drive_info info;
    const bool isListed =
        visible >> (letter - 'A') & 1 && get_drive_info(letter, &info, false) == 0;
    if (isListed) xar_append(drives, info);
  }
  return xar_count(drives);
}
