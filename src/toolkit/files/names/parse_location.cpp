/*
 * Recognises, stores and writes the folder part of file names for three kinds of location: file
 * system, network share and standard streams. pfafs_register_names ties a claiming function and
 * the writing functions to each kind. Claiming splits a name into host, device and folder, tidies
 * the folder to '/' separators and reports how much of the text it used; the rest is left for the
 * name and extension. Writing joins the parts again, either as users write them or in the neutral
 * form. The two directions must agree, since a written folder is parsed again.
 */
#include "toolkit/files/names/parse_location.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "platform/plat/text.h"
#include "toolkit/editing/case.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/network/host_info.h"

// The forms in which folders are written:
//
//   C:\dir\  C:dir\  \dir\  dir\          as users write them
//   ///C/dir/  ///C|dir/  /////HOST///C/  the same on every system
//   HOST:/dir/  \\HOST\c$\dir\            on a named computer
//   pfafs:drives                          the folder in which the drives are
//   //HOST/share/dir/                     PFA_UNC: has a name, and nothing else
//   stdio://out                           PFA_STDIO

namespace {

using View = std::u16string_view;

// The device "/" stands for the folder of all drives. No parsed name can give this device by
// accident, because isDrive accepts only a single letter or nothing.
constexpr View kDrives = u"pfafs:drives", kDrivesDevice = u"/";
constexpr View kStdio = u"stdio://";
constexpr View kLongNameMark = u"\\\\?\\";
constexpr View kSeparators = u"/\\";
constexpr size_t kLongestHost = 31;

// The file system stores bare names in host and device, such as "C". A share stores them with
// their slashes, as "//HOST" and "/share", so its parts can simply be joined.
enum Part : int32_t { kHost = PFA_PART_LOC1, kDevice = PFA_PART_LOC2, kFolder = PFA_PART_LOC3 };

bool isOneOf(View text, std::initializer_list<View> texts) {
  return std::find(texts.begin(), texts.end(), text) != texts.end();
}

// ---- Host and device at the start of a name

struct Place {
  // Both point into the parsed name and are valid only as long as that text.
  View host, device;
  size_t folder = 0;  // where the folder's text begins
};

// Returns the text from `at` to the first of the characters in `ends`, or to the end of the name
// if there is none. `at` must not be beyond the end, or substr throws.
View upTo(View name, size_t at, View ends) {
  return name.substr(at, std::min(name.find_first_of(ends, at), name.size()) - at);
}

std::optional<Place> findNeutralPlace(View name) {
  Place place;
  const size_t slashes = std::min(name.find_first_not_of(u'/'), name.size());
  // Four slashes, or just "///", mean a folder at the root without host or device. The last slash
  // belongs to the folder: "////a" gives "/a".
  if (slashes == 4 || (slashes == 3 && name.size() == 3)) {
    place.folder = slashes - 1;
    return place;
  }
  place.folder = 3;
  bool hasDevice = true;
  // In "/////HOST///C/dir/" the host ends at 9, the three slashes after it announce a device, and
  // the folder begins at 13 with "/dir/". A sixth slash would leave the host empty, so the name is
  // refused.
  if (slashes >= 5) {
    place.host = upTo(name, 5, u"|/");
    if (place.host.empty()) return std::nullopt;
    place.folder = 5 + place.host.size();
    hasDevice = name.substr(place.folder).starts_with(u"///");
    if (hasDevice) place.folder += 3;
  }
  if (hasDevice) {
    place.device = upTo(name, place.folder, u"|/");
    place.folder += place.device.size();
  }
  // The bar only separates, and is skipped so that the folder stays relative: "///C|dir/" gives
  // "dir/", whereas "///C/dir/" gives "/dir/".
  if (name.substr(place.folder).starts_with(u'|')) place.folder++;
  return place;
}

// Decides whether the text before the first colon is a computer. "::" settles it even for one
// letter. Before ":/" the prefix needs two characters, because "C:/" is a drive, and before "://"
// the listed schemes such as http aren't computers.
bool beginsWithHost(View name, size_t colon) {
  const View prefix = name.substr(0, colon), rest = name.substr(colon + 1);
  if (prefix.empty() || prefix.find_first_of(kSeparators) != View::npos) return false;
  if (rest.starts_with(u':')) return true;
  if (!rest.starts_with(u'/') || prefix.size() < 2 || isOneOf(prefix, {u"hdpub", u"hdws"})) {
    return false;
  }
  return !rest.starts_with(u"//") ||
         !isOneOf(prefix, {u"kob", u"mgcs", u"mgws", u"http", u"pfazip", u"ftp", u"pfainame"});
}

// After a host, or at the start without one, a drive can follow as "c:" or "$c/". For "dir::c:/a",
// the host is "dir", the device "c", and the folder begins at 7 with "/a". If neither is found,
// the whole name is folder text.
std::optional<Place> findPlaceByColon(View name, size_t colon) {
  Place place;
  if (beginsWithHost(name, colon)) {
    place.host = name.substr(0, colon);
    place.folder = colon + (name.substr(colon + 1).starts_with(u':') ? 2 : 1);
  }
  const View rest = name.substr(place.folder);
  const size_t slash = rest.find(u'/');
  if (rest.size() >= 2 && rest[1] == u':' && pfafs_drive_number(rest[0]) > 0) {
    place.device = rest.substr(0, 1);
    place.folder += 2;
  } else if (rest.starts_with(u'$') && slash != View::npos) {
    place.device = rest.substr(1, slash - 1);
    place.folder += slash;
  }
  return place;
}

// Splits \\HOST\c$\dir, a folder on drive C of a computer, into its parts. Returns nothing for
// other network shares, because they aren't folders of a drive.
std::optional<Place> findDriveShare(View name) {
  Place place;
  if (name.size() == 2) return place;
  place.host = upTo(name, 2, u"\\");
  // Lies beyond the name if no backslash follows the host; the next line then uses an empty share,
  // which is refused. For \\HOST\c$\dir, `at` is 7 and the folder begins at 9, with its backslash.
  const size_t at = 2 + place.host.size() + 1;
  const View share = at < name.size() ? name.substr(at) : View();
  if (share.size() < 3 || share.substr(1, 2) != u"$\\" || pfafs_drive_number(share[0]) < 0) {
    return std::nullopt;
  }
  place.device = share.substr(0, 1);
  place.folder = at + 2;
  return place;
}

std::optional<Place> findPlace(View name, size_t colon) {
  // Must come before the test for a colon, which can also occur in a folder: in "///C/a:b" the
  // colon would hide the drive.
  if (name.starts_with(u"///")) return findNeutralPlace(name);
  if (colon != View::npos) return findPlaceByColon(name, colon);
  if (name.starts_with(u"\\\\")) return findDriveShare(name);
  return Place();
}

// An empty device passes, because a relative name has none.
bool isDrive(View device) {
  return device.empty() || (device.size() == 1 && pfafs_drive_number(device[0]) > 0);
}

bool isThisComputer(View host) {
  btkString name;
  // If the computer's own name can't be determined, no host matches, and names with a host are
  // refused.
  return btk_computer_name(&name) && ascii_stricmp(name, plat::ToUtf8(host).c_str()) == 0;
}

// Appends all pieces to the text in `buffer`, or none if they don't fit. `fill` is the length of
// the text, and `room` the size of the buffer. Returns a pfaStatus.
int32_t append(std::initializer_list<View> pieces, char16_t* buffer, int16_t* fill, uint32_t room) {
  size_t length = *fill;
  for (const View piece : pieces) length += piece.size();
  // Checks the total before anything is copied, which keeps the buffer whole on failure. One unit
  // stays free for the terminator: with 8 units used and a room of 10, one more fits and two
  // don't.
  if (length >= room) return PFA_E_ERROR;
  for (const View piece : pieces) *fill += static_cast<int16_t>(piece.copy(buffer + *fill, room));
  buffer[*fill] = 0;
  return PFA_E_NO_ERROR;
}

// ---- Recognising names

// Sets the folder of a file record from the start of a path. `taken` gets the length of the folder
// within `text`. If `taken` is null, the whole text is the folder. Returns a pfaStatus.
int32_t claimFolder(pfa* file, View text, size_t* taken) {
  pfaText folder;
  View rest;
  if (taken) {
    const size_t end = text.find_last_of(kSeparators) + 1;  // 0 without a separator
    rest = text.substr(end);
    // A last name of "." or ".." is a folder and not a file, so it is taken as well. For "a/.."
    // the text is cut to "a/" and "../" is appended after tidying; for "a/." nothing is appended.
    const bool isOfFolder = rest == u"." || rest == u"..";
    *taken = isOfFolder ? text.size() : end;
    text = text.substr(0, end);
  }
  int32_t status = pfaTidyFolder(text, folder);
  if (status == 0 && rest == u"..") {
    int16_t fill = static_cast<int16_t>(View(folder).size());
    status = append({u"../"}, folder, &fill, kPfaRoom);
  }
  return status != 0 ? status : pfaPutPart(file, kFolder, folder);
}

int32_t claimFileSystem(pfa* file, const char16_t* text, const char16_t* colon, int16_t* consumed) {
  const View whole = text;
  // Only the exact text counts. It has to be tested first, because otherwise it would pass for an
  // ordinary relative name.
  if (whole == kDrives) {
    if (consumed) *consumed = static_cast<int16_t>(whole.size());
    return pfaPutPart(file, kDevice, kDrivesDevice);
  }
  const size_t mark = whole.starts_with(kLongNameMark) ? kLongNameMark.size() : 0;
  const View name = whole.substr(mark);
  // `colon` points into the whole text, but findPlace wants an index after the mark: for \\?\C:\a
  // that is 5 - 4 = 1. The mark has no colon itself, so the difference can't be negative.
  const std::optional<Place> place = findPlace(name, colon ? colon - text - mark : View::npos);
  // Refuses hosts other than this computer and devices that aren't drive letters.
  // pfa_claim_location then clears the parts and asks the next location type.
  if (!place || place->host.size() > kLongestHost || !isDrive(place->device) ||
      !(place->host.empty() || isThisComputer(place->host))) {
    return PFA_E_INVALID_INPUT;
  }
  int32_t status = pfaPutPart(file, kHost, place->host);
  if (status == 0) status = pfaPutPart(file, kDevice, place->device);
  size_t taken = 0;
  if (status == 0) {
    status = claimFolder(file, name.substr(place->folder), consumed ? &taken : nullptr);
  }
  // Counts from the start of the original text: for \\?\C:\a it is 4 for the mark, 2 for the drive
  // and 1 for the root, which leaves "a".
  if (consumed) *consumed = static_cast<int16_t>(mark + place->folder + taken);
  return status;
}

int32_t claimShare(pfa* file, const char16_t* text, const char16_t*, int16_t* consumed) {
  const View whole = text;
  const bool isShare = whole.starts_with(u"//") || whole.starts_with(u"\\\\");
  // Three slashes begin the neutral form of the file system, and the long-name mark also starts
  // with two backslashes; both belong to claimFileSystem. The limit on the length lets the copy
  // below fit with its terminator.
  if (!isShare || whole.starts_with(u"///") || whole.starts_with(kLongNameMark) ||
      whole.size() >= kPfaRoom) {
    return PFA_E_INVALID_INPUT;
  }
  pfaText slashed = {};
  // Replaces one unit by one, so positions in `name` are also valid in the original text, and
  // `consumed` can be computed from them.
  std::replace_copy(whole.begin(), whole.end(), slashed, u'\\', u'/');
  const View name(slashed, whole.size());
  if (consumed) *consumed = static_cast<int16_t>(name.size());

  // Starts after the two leading slashes. "//HOST/share/dir/a" is split at 6 and 12 into "//HOST",
  // "/share" and "/dir/a"; claimFolder takes 5 units of the last, so 17 are consumed and "a"
  // remains.
  const size_t share = name.find(u'/', 2);
  int32_t status = pfaPutPart(file, kHost, name.substr(0, share));
  // "//HOST" and "//HOST/" end here, with the device and folder empty and the whole text consumed.
  if (status != 0 || share == View::npos || share + 1 == name.size()) return status;
  const size_t folder = name.find(u'/', share + 1);
  status = pfaPutPart(file, kDevice, name.substr(share, folder - share));
  if (status != 0) return status;
  // Without a further slash the share itself is the folder, so "//HOST/share" means the same as
  // "//HOST/share/".
  if (folder == View::npos) return pfaPutPart(file, kFolder, u"/");
  size_t taken = 0;
  status = claimFolder(file, name.substr(folder), consumed ? &taken : nullptr);
  if (consumed) *consumed = static_cast<int16_t>(folder + taken);
  return status;
}

int32_t claimStandardStream(pfa* file, const char16_t* text, const char16_t*, int16_t* consumed) {
  const View name = text;
  if (!name.starts_with(kStdio) || !isOneOf(name.substr(kStdio.size()), {u"in", u"out", u"err"})) {
    return PFA_E_INVALID_INPUT;
  }
  if (consumed) *consumed = static_cast<int16_t>(kStdio.size());
  return pfaPutPart(file, kDevice, kStdio);
}

// ---- Writing names

// Returns whether a relative folder has to be written with "./" in front, because a name such as
// "b:" would be read as a computer or a drive.
bool needsMark(View folder) {
  const std::optional<Place> place = findPlace(folder, folder.find(u':'));
  // Parses the folder as claiming would. If part of it were taken for a host or drive, or the text
  // were refused, it needs the mark: "b:/" would lose two characters to a drive, while "a/b/"
  // stays whole.
  return !place || place->folder != 0;
}

int32_t writeFileSystem(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  const View host = pfaPartView(file, kHost), device = pfaPartView(file, kDevice);
  if (device == kDrivesDevice) return append({kDrives}, buffer, fill, room);
  pfaText folder;
  pfa_get_dir_wpath(file, folder);
  if (!host.empty() && device.empty()) {
    // beginsWithHost recognises a single colon only if '/' follows, so the first separator is
    // turned back. Otherwise the written name wouldn't be read as that of a computer.
    if (*folder == u'\\') *folder = u'/';
    return append({host, u":", folder}, buffer, fill, room);
  }
  if (!host.empty()) {
    return append({u"\\\\", host, u"\\", device, u"$", folder}, buffer, fill, room);
  }
  // With a drive in front, or a separator at the start, the folder can't be mistaken for something
  // else.
  const bool isMarked = device.empty() && *folder != u'\\' && needsMark(folder);
  return append({device, device.empty() ? u"" : u":", isMarked ? u".\\" : u"", folder}, buffer,
                fill, room);
}

// Writes the folder of a file in the form that is the same on every system. `hasPlace` says that a
// computer or drive was written before; a relative folder after it begins with '|' instead of '/'.
// `fill` is the length of the text in `buffer`, and is updated. Returns a pfaStatus.
int32_t writeNeutralFolder(pfa* file, bool hasPlace, char16_t* buffer, int16_t* fill,
                           uint32_t room) {
  // Filled with zeros because copy() writes no terminator; the last unit stays zero.
  pfaText folder = {};
  pfaPartView(file, kFolder).copy(folder, kPfaRoom - 1);
  wpath_collapse_dotdot(folder);
  const bool isRooted = *folder == u'/';
  // Behind a drive, the bar keeps a relative folder relative: "///C" and "dir/" give "///C|dir/".
  // Without a place, "b:/" becomes "./b:/", and pfaTidyFolder drops the "./" again when it is
  // parsed.
  const View mark = isRooted ? u"" : hasPlace ? u"|" : needsMark(folder) ? u"./" : u"";
  // The '/' at the end makes a parser take the last name as a folder too. An empty folder stays
  // empty, since a slash would turn it into the root.
  const bool isOpen = *folder && !View(folder).ends_with(u'/');
  return append({mark, folder, isOpen ? u"/" : u""}, buffer, fill, room);
}

int32_t writeNeutralFileSystem(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  const View host = pfaPartView(file, kHost), device = pfaPartView(file, kDevice);
  // Five slashes announce a host and three a device, the counts that findNeutralPlace looks for.
  // The folder follows directly, as in "/////HOST///C/dir/".
  int32_t status = append({host.empty() ? u"" : u"/////", host}, buffer, fill, room);
  if (status != 0) return status;
  if (device == kDrivesDevice) return append({kDrives}, buffer, fill, room);
  status = append({device.empty() ? u"" : u"///", device}, buffer, fill, room);
  if (status != 0) return status;
  return writeNeutralFolder(file, !host.empty() || !device.empty(), buffer, fill, room);
}

int32_t writeShare(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  const int16_t start = *fill;
  pfaText folder;
  pfa_get_dir_wpath(file, folder);
  const int32_t status =
      append({pfaPartView(file, kHost), pfaPartView(file, kDevice), folder}, buffer, fill, room);
  // Begins at `start`, so text that was already in the buffer keeps its slashes. If append failed,
  // *fill hasn't moved and the range is empty.
  std::replace(buffer + start, buffer + *fill, u'/', u'\\');
  return status;
}

int32_t writeNeutralShare(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  const int32_t status =
      append({pfaPartView(file, kHost), pfaPartView(file, kDevice)}, buffer, fill, room);
  // No bar is needed after the share, because claimShare stores either no folder or one that
  // begins with '/'.
  return status != 0 ? status : writeNeutralFolder(file, false, buffer, fill, room);
}

int32_t writeStandardStream(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  return append({pfaPartView(file, kDevice)}, buffer, fill, room);
}

// ---- Parts

int32_t hostPart(pfa*) { return kHost; }
// Like its neighbours, gives the index of a part in the record. Code for all kinds of location
// asks for it instead of assuming where the part is.
int32_t devicePart(pfa*) { return kDevice; }
int32_t folderPart(pfa*) { return kFolder; }

// ---- The parent of a root folder

bool isBelowRoot(pfa* file) { return pfaPartView(file, kFolder).size() > 1; }

// The parent of the root of a drive is the folder of all drives: from "C:/" to pfafs:drives.
// Folders below the root are refused with PFA_E_ERROR. The root on a named computer and the folder
// of drives itself have no parent.
int32_t parentOfDrive(pfa* file, pfa* parent) {
  if (isBelowRoot(file)) return PFA_E_ERROR;
  if (pfa_has_part(file, kHost) || pfaPartView(file, kDevice) == kDrivesDevice) {
    return PFA_E_ROOT_DIR;
  }
  // `file` isn't read after this point, so `parent` may be the same record.
  const int32_t status = pfa_recycle_zem_file(&parent);
  if (status != 0) return status;
  parent->objectType = OBJ_TYPE_DIR;
  return pfaPutPart(parent, kDevice, kDrivesDevice);
}

// Goes up one level at a time: from the root of "//HOST/share" to "//HOST", then to "//", and from
// there PFA_E_ROOT_DIR. The changes are made in `parent`, which first becomes a copy unless it is
// `file` itself.
int32_t parentOfShare(pfa* file, pfa* parent) {
  if (isBelowRoot(file)) return PFA_E_ERROR;
  if (parent != file) {
    const int32_t status = pfa_copy_record(file, parent);
    if (status != 0) return status;
  }
  const bool hasShare = pfa_has_part(parent, kDevice);
  // A host part of at most two units is just "//", without a computer.
  if (!hasShare && pfa_part_len(parent, kHost) <= 2) return PFA_E_ROOT_DIR;
  if (!hasShare) return pfaPutPart(parent, kHost, u"//");
  const int32_t status = pfaPutPart(parent, kDevice, u"");
  // The folder belonged to the share, so its "/" must go too; otherwise it would be written after
  // the host.
  return status != 0 ? status : pfaPutPart(parent, kFolder, u"");
}

}  // namespace

void pfafs_register_names(int32_t type) {
  // Standard streams have no folders, so they get no part indices and no way to a parent. Both
  // forms of writing use the same function for them.
  if (type == PFA_STDIO) {
    pfaRegister<PfaClaimLocation, claimStandardStream>(type);
    pfaRegister<PfaGetLocationString, writeStandardStream>(type);
    pfaRegister<PfaGetNeutralLocation, writeStandardStream>(type);
    return;
  }
  pfaRegister<PfaDeviceIdx, devicePart>(type);
  pfaRegister<PfaHostIdx, hostPart>(type);
  pfaRegister<PfaPathIdx, folderPart>(type);
  if (type == PFA_UNC) {
    pfaRegister<PfaClaimLocation, claimShare>(type);
    pfaRegister<PfaGetLocationString, writeShare>(type);
    pfaRegister<PfaGetNeutralLocation, writeNeutralShare>(type);
    pfaRegister<PfaMakeParent, parentOfShare>(type);
  } else {
    pfaRegister<PfaClaimLocation, claimFileSystem>(type);
    pfaRegister<PfaGetLocationString, writeFileSystem>(type);
    pfaRegister<PfaGetNeutralLocation, writeNeutralFileSystem>(type);
    pfaRegister<PfaMakeParent, parentOfDrive>(type);
  }
}

// ---- Drives

bool pfafs_is_drive_relative(pfa* file) {
  // True for "C:dir", which names a drive but doesn't begin at its root. When a typed name is
  // parsed, such a name isn't completed from the base folder.
  if (!pfa_is_valid(file) || file->location != PFA_STD_FILESYSTEM) return false;
  const View device = pfaPartView(file, kDevice);
  return !device.empty() && device != kDrivesDevice &&
         !pfaPartView(file, kFolder).starts_with(u'/');
}

// Returns 1 to 26 for A to Z in either case, and -1 for any other character.
int32_t pfafs_drive_number(char16_t letter) {
  if (u'a' <= letter && letter <= u'z') return letter - u'a' + 1;
  return u'A' <= letter && letter <= u'Z' ? letter - u'A' + 1 : -1;
}

bool pfafs_add_default_drive(pfaText& name, pfa* base) {
  const auto isSeparator = [](char16_t c) { return c == u'/' || c == u'\\'; };
  // Only a name with exactly one separator at its start lacks a drive; two begin a share or a
  // neutral name. With base on drive C, "\dir" becomes "C:\dir".
  if (!isSeparator(name[0]) || isSeparator(name[1])) return false;
  const pfa* const source = base ? base : pfa_get_cur_dir();
  if (!pfa_is_valid(source) || source->location != PFA_STD_FILESYSTEM) return false;
  const View device = pfaPartView(source, kDevice);
  const size_t length = View(name).size(), added = device.size() + 1;
  if (device.empty() || length + added >= kPfaRoom) return false;
  // Copies from the end because source and target overlap, and includes the terminator. The check
  // above has made sure that the longer text fits.
  std::copy_backward(name, name + length + 1, name + length + 1 + added);
  device.copy(name, device.size());
  name[device.size()] = u':';
  return true;
}

// ---- Folders

int32_t pfaTidyFolder(View text, pfaText& folder) {
  // Turns both kinds of separator into '/', reduces repeated ones, and ends the folder with '/'.
  // For example, a\.\b//c becomes "a/b/c/". Names of ".." are kept, for wpath_collapse_dotdot.
  const auto isSeparator = [&](size_t i) {
    return i < text.size() && kSeparators.find(text[i]) != View::npos;
  };
  *folder = 0;
  // Each unit of input writes at most one unit, so with this limit the loop stays within the
  // buffer.
  if (text.size() >= kPfaRoom) return PFA_E_INVALID_INPUT;
  size_t fill = 0;
  for (size_t i = 0; i < text.size(); i++) {
    const bool beginsName = i == 0 || isSeparator(i - 1);
    if (beginsName && text[i] == u'.' && isSeparator(i + 1)) {
      // A name that is just "." is left out, with the separators after it. If they remained, "./a"
      // would become "/a", which begins at the root.
      while (isSeparator(i + 1)) i++;
    } else if (!isSeparator(i)) {
      folder[fill++] = text[i];
    } else if (fill < 2 || folder[fill - 1] != u'/' || folder[fill - 2] == u':') {
      folder[fill++] = u'/';  // keeps a second '/' at the start of a path, and after a ':'
    }
  }
  if (fill > 0 && folder[fill - 1] != u'/') folder[fill++] = u'/';
  // The slash added above can use the last unit, which leaves no room for the terminator. The
  // folder is then refused rather than cut.
  if (fill >= kPfaRoom) return *folder = 0, PFA_E_INVALID_INPUT;
  folder[fill] = 0;
  return PFA_E_NO_ERROR;
}

// Removes each ".." together with the name before it, within the same buffer: "a/b/../../c/"
// becomes "c/". A ".." without a name before it stays, as in "../a" or "/../a". Only '/' counts as
// a separator. Returns whether the text became shorter.
bool wpath_collapse_dotdot(char16_t* path) {
  const size_t length = View(path).size();
  size_t fill = 0;
  for (size_t i = 0; i < length;) {
    // One past the next '/', or the end of the text if there is none.
    const size_t end = std::min(View(path, length).find(u'/', i), length - 1) + 1;
    View name(path + i, end - i);
    if (name.ends_with(u'/')) name.remove_suffix(1);
    const View before(path, fill ? fill - 1 : 0);  // without the '/' at its end
    // rfind gives npos when there is no '/', and adding 1 makes that 0, the start of the text.
    const size_t last = before.rfind(u'/') + 1;
    const View parent = before.substr(last);
    const bool isFolder = !parent.empty() && parent != u"." && parent != u"..";
    if (name == u".." && isFolder) {
      fill = last;
      // Also skips repeated slashes after the "..". Otherwise "a/..//b" would become "/b", which
      // begins at the root.
      i = std::min(View(path, length).find_first_not_of(u'/', end), length);
    } else {
      // `fill` is never ahead of `i`, so text that is still to be read isn't overwritten. The
      // ranges may overlap, hence move and not copy.
      std::char_traits<char16_t>::move(path + fill, path + i, end - i);
      fill += end - i;
      i = end;
    }
  }
  path[fill] = 0;
  return fill != length;
}

int32_t pfa_get_dir_wpath(pfa* file, pfaText& buffer) {
  *buffer = 0;
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  // A location type without a folder part leaves a negative index, and the result is an empty text
  // without an error.
  int32_t part = -1;
  pfaloc_get_part_indices(file, nullptr, nullptr, &part);
  if (part < 0) return PFA_E_NO_ERROR;
  View path = pfaPartView(file, part);
  path = path.substr(0, path.rfind(u'/') + 1);
  const auto isServer = [&](View scheme) { return path.starts_with(scheme); };
  // Folders on these servers keep their '/' and double slashes, which belong to the address. Other
  // folders get backslashes below.
  if (isServer(u"hdpub:") || isServer(u"hdws:") || isServer(u"kob:") || isServer(u"pfainame:")) {
    pfaGive(path, buffer);
    wpath_collapse_dotdot(buffer);
    return PFA_E_NO_ERROR;
  }
  size_t fill = 0;
  // Unlike pfaTidyFolder, reduces double slashes at the start and after a ':' as well.
  for (const char16_t unit : path) {
    if (unit != u'/' || fill == 0 || buffer[fill - 1] != u'/') buffer[fill++] = unit;
  }
  buffer[fill] = 0;
  wpath_collapse_dotdot(buffer);
  // Has to come last, since collapsing looks for '/'. `fill` is still the length from before
  // collapsing, so the range covers at least the whole text.
  std::replace(buffer, buffer + fill, u'/', u'\\');
  return PFA_E_NO_ERROR;
}
