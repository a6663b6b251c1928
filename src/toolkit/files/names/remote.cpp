/*
 * Tells from the beginning of a location's text whether a file lies in a space of a server, and
 * whether a host name means this computer. The checks on a whole record run through
 * pfa_pdm_loc_has, which gets the text from the location and compares it with kPrefixes. Where the
 * user's spaces are comes from the host program. The count of open remote files, the name check
 * switch, the preferred space and the remembered host names are shared by the whole process.
 */
#include "toolkit/files/names/remote.h"

#include <atomic>
#include <cstring>
#include <map>
#include <mutex>
#include <string>

#include "platform/plat/lasting.h"
#include "platform/plat/text.h"
#include "toolkit/core/once.h"
#include "toolkit/editing/case.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/parse_location.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/services/indirect_names.h"
#include "toolkit/network/address_text.h"
#include "toolkit/report/errors.h"
#include "toolkit/services/named_functions.h"
#include "toolkit/services/network_check.h"
#include "toolkit/text/convert.h"

namespace {

using View = std::u16string_view;

struct Prefix {
  View text;
  uint32_t spaces;
};
// No prefix is the beginning of another, so the order of the rows doesn't matter.
constexpr Prefix kPrefixes[] = {{u"hdws:", PFA_SPACE_OWN | PFA_SPACE_SERVER},
                                {u"hdpub:", PFA_SPACE_SERVER},
                                {u"mgws:", PFA_SPACE_OWN | PFA_SPACE_OLDER},
                                {u"mgcs:", PFA_SPACE_OLDER},
                                {u"kob:", PFA_SPACE_OWN | PFA_SPACE_THIRD}};

// Counts the closing zero, so the longest name has 83 bytes.
constexpr int32_t kPreferredRoom = 84;

constinit std::atomic<int32_t> openRemoteFiles = 0;
constinit bool checksNames = true;
constinit char preferredSpace[kPreferredRoom] = "";

// Returns the file that an indirect name (pfainame://key) stands for, which only the host program
// knows. Returns null if it doesn't know the file.
pfaOwner realFile(pfa* file) {
  pfa* real = nullptr;
  return pfaOwner(pfainame_get_real_pfa(file, &real) == 0 ? real : nullptr);
}

int32_t spaceText(const char16_t* name, pfaText& text) {
  text[0] = 0;
  // A missing function and a null answer both mean that there is no such space. A text that
  // doesn't fit is refused whole, since a shortened folder would match other names.
  const auto ask = pfaHostFunctions().text;
  const char16_t* const answer = ask ? ask(name) : nullptr;
  if (!answer) return PFA_E_INVALID_NAME;
  const View space = answer;
  if (space.size() >= kPfaRoom) return PFA_E_NO_SPACE;
  text[space.copy(text, space.size())] = 0;
  return PFA_E_NO_ERROR;
}

// Returns whether `name` is a name of this computer. Each answer is remembered, because looking up
// a host name may take seconds.
bool isThisComputer(const std::string& name) {
  static std::mutex lock;
  static plat::Lasting<std::map<std::string, bool>> known;
  // Held during the lookup too, so threads asking for the same name at once look it up only once.
  const std::lock_guard guard(lock);
  const auto [entry, isNew] = known->try_emplace(name, false);
  if (isNew) {
    const std::string own = btk_canonical_host(pfa_computer_name());
    const std::string other = btk_canonical_host(name.c_str());
    // A name that can't be resolved counts as another computer, even if the own name is empty as
    // well.
    entry->second = !other.empty() && ascii_stricmp(own.c_str(), other.c_str()) == 0;
  }
  return entry->second;
}

bool startsWithSpace(const char16_t* name, int32_t (*getSpace)(pfaText&)) {
  pfaText space;
  return getSpace(space) == 0 && View(name).starts_with(space);
}

}  // namespace

// ---- Prefixes

bool pfa_loc_prefix_matches(const char16_t* text, uint32_t wishes) {
  for (const Prefix& prefix : kPrefixes) {
    // Every wished bit must be set. hdws: has 1 | 8 = 9, so the wish 8 gives 9 & 8 = 8 and fits;
    // mgws: has 1 | 2 = 3, and 3 & 8 = 0 doesn't. A wish of 0 fits each row. The comparison is
    // case-sensitive.
    if (View(text).starts_with(prefix.text)) return (prefix.spaces & wishes) == wishes;
  }
  return false;
}

bool pfa_pdm_loc_has(pfa* file, uint32_t wishes) {
  pfaOwner real;
  // An indirect name is followed once. `real` owns the record found and has to live as long as
  // `file` points to it. If that is indirect again, the answer is false.
  if (pfaloc_is_type(file, PFA_INDIRECT)) {
    real = realFile(file);
    file = real.get();
    if (pfaloc_is_type(file, PFA_INDIRECT)) return false;
  }
  if (!pfaloc_is_type(file, PFA_UNI_FILESYSTEM) && !pfaloc_is_type(file, PFA_IN_SESSION)) {
    return false;
  }
  pfaText text;
  return pfa_get_location(file, text) == 0 && pfa_loc_prefix_matches(text, wishes);
}

bool pfa_part_pdm_has(const pfa* file, int32_t part, uint32_t wishes) {
  pfaText text;
  return pfa_has_part(file, part) && pfa_get_part(file, part, text, kPfaRoom) == 0 &&
         pfa_loc_prefix_matches(text, wishes);
}

bool pfa_in_pdm_location(pfa* file) { return pfa_pdm_loc_has(file, 0); }
bool pfa_in_pdm_workspace(pfa* file) { return pfa_pdm_loc_has(file, PFA_SPACE_OWN); }
bool pfa_in_mg_loc(pfa* file) { return pfa_pdm_loc_has(file, PFA_SPACE_OLDER); }
bool pfa_in_kob_loc(pfa* file) { return pfa_pdm_loc_has(file, PFA_SPACE_THIRD); }
bool pfa_in_hd_loc(pfa* file) { return pfa_pdm_loc_has(file, PFA_SPACE_SERVER); }

int32_t pfa_check_pdm_name(pfa* file) {
  constexpr int32_t kRefused = 91;
  return checksNames && pfa_in_pdm_location(file) ? kRefused : 0;
}

bool pfa_set_pdm_name_check(bool on) { return std::exchange(checksNames, on); }

int32_t pfa_get_eff_loc_type(pfa* file, pfaText* text, int32_t* location) {
  if (!location) return PFA_E_INVALID_INPUT;
  pfaText own;
  const int32_t status = pfa_get_location(file, text ? *text : own, location);
  // The type is already stored when the location has no method for its text, so PFA_NO_METHOD is
  // no failure here. For a model in session the status is dropped, as only its full name counts.
  if (!pfaloc_is_type(file, PFA_IN_SESSION)) return status == PFA_NO_METHOD ? 0 : status;
  pfaText name;
  if (pfa_get_full_wname(file, name) != 0) return PFA_E_ERROR;
  if (pfa_loc_prefix_matches(name, PFA_SPACE_SERVER)) {
    *location = PFA_UNI_FILESYSTEM;
    return PFA_E_NO_ERROR;
  }
  pfaScratch outside;
  int16_t consumed = 0;
  if (pfa_claim_location(&outside, name, &consumed, -1, PFA_IN_SESSION) != 0) {
    return PFA_E_INVALID_NAME;
  }
  *location = outside.location;
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_dir_path_n(pfa* file, char* buffer, int32_t room) {
  if (!pfa_is_valid(file) || !buffer || room < 1) return PFA_E_NOT_VALID;
  buffer[0] = 0;
  pfaText text;
  const int32_t status = pfa_get_dir_wpath(file, text);
  return status != 0 ? status : pfa_wstrtos(text, buffer, room);
}

int32_t pfa_get_dir_path(pfa* file, pfaNarrow& buffer) {
  return pfa_get_dir_path_n(file, buffer, sizeof(buffer));
}

// ---- Computers

const char* pfa_computer_name() {
  // Asked once, on the first call. If the system gives no name, the empty text is kept.
  static plat::Lasting<std::string> name([] {
    pfaNarrow text;
    return std::string(get_computer_name(text, sizeof(text)) ? text : "");
  });
  return name->c_str();
}

// In doubt the answer is 1, as for a missing or unreadable host part and for location types above
// PFA_STD_FILESYSTEM other than PFA_IN_SESSION. Only isThisComputer can answer 0; it comes last
// because it may be slow.
int32_t pfa_is_local_host(pfa* file) {
  if (!pfa_is_valid(file)) return -1;
  const bool isInSession = file->location == PFA_IN_SESSION;
  if (file->location > PFA_STD_FILESYSTEM && !isInSession) return 1;
  int32_t part = -1;
  pfaloc_get_part_indices(file, &part, nullptr, nullptr);
  pfaText text;
  pfaNarrow name;
  if (!pfa_has_part(file, part) || pfa_get_part(file, part, text, kPfaRoom) != 0 ||
      pfa_wstrtos(text, name, sizeof(name)) != 0) {
    return 1;
  }
  if (ascii_stricmp(name, pfa_computer_name()) == 0 || !name[1]) return 1;
  // For a model in session this part may hold the beginning of an address, which is no host name
  // to look up.
  if (isInSession) {
    for (const char* const scheme : {"//", "hdpub", "hdws", "http", "ftp"}) {
      if (std::string_view(name).starts_with(scheme)) return 1;
    }
  }
  return isThisComputer(name);
}

// ---- Spaces

int32_t pfa_get_pdm_server(pfa* file, pfaText& name) {
  name[0] = 0;
  if (!pfa_in_pdm_location(file)) return PFA_E_INVALID_INPUT;
  pfaText text;
  if (pfa_get_location(file, text) != 0) return PFA_E_ERROR;
  View rest = text;
  const size_t colon = rest.find(u':');
  if (colon == View::npos) return PFA_E_ERROR;
  rest.remove_prefix(std::min(rest.find_first_not_of(u"/\\", colon + 1), rest.size()));
  rest = rest.substr(0, rest.find_first_of(u"/\\"));
  name[rest.copy(name, rest.size())] = 0;
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_pdm_workspace(pfaText& text) { return spaceText(u"PDM_WORKSPACE", text); }
int32_t pfa_get_pdm_commonspace(pfaText& text) { return spaceText(u"PDM_COMMONSPACE", text); }

bool pfa_name_in_pdm_space(const char16_t* name) {
  return startsWithSpace(name, pfa_get_pdm_workspace) ||
         startsWithSpace(name, pfa_get_pdm_commonspace);
}

bool pfa_other_pdm_space(pfa* file, pfa* other) {
  pfaText own, common, text;
  if (!other || pfa_get_pdm_workspace(own) != 0 || pfa_get_pdm_commonspace(common) != 0 ||
      pfa_get_location(file, text) != 0) {
    return false;
  }
  if (View(text).starts_with(own)) return pfa_w_parse_to_zem_file(other, common) == 0;
  return View(text).starts_with(common) && pfa_w_parse_to_zem_file(other, own) == 0;
}

int32_t pfa_query_pdm_preferred_space(void* argument) {
  constexpr char kFunction[] = "pfa_get_pdm_preferred_space_func";
  using Function = void(void*, char*);
  // Forgotten first, so a null argument or an unbound function leaves no preference.
  preferredSpace[0] = 0;
  if (argument && zem_is_bound(kFunction)) {
    char answer[1040] = "";
    // The function is found by its name alone, so the one bound there must have exactly this
    // signature.
    reinterpret_cast<Function*>(zem_call(kFunction))(argument, answer);
    pfa_set_pdm_preferred_space(answer);
  }
  return 1;
}

const char* pfa_set_pdm_preferred_space(const char* name) {
  const size_t length = strlen(name);
  preferredSpace[0] = 0;
  if (length < kPreferredRoom) memmove(preferredSpace, name, length + 1);
  return preferredSpace;
}

const char* pfa_pdm_preferred_space() { return preferredSpace; }

// ---- Transactions, and the web address of a file's properties

int32_t pfa_open_transaction(pfa* file, int32_t kind, void* data) {
  const int32_t status = pfaloc_call_FIP(file, PfaOpenTransaction, kind, data);
  // A location without this method has nothing to do, which counts as success.
  return status == PFA_NO_METHOD ? int32_t{PFA_E_NO_ERROR} : status;
}

int32_t pfa_add_transaction_hints(pfa* file, int32_t kind, void* data) {
  const int32_t status = pfaloc_call_FIP(file, PfaAddTransactionHints, kind, data);
  return status == PFA_NO_METHOD ? int32_t{PFA_E_NO_ERROR} : status;
}

int32_t pfa_test_transaction(pfa* file, int32_t kind, void* data, int32_t* answer, void** details) {
  int32_t ownAnswer;
  void* ownDetails;
  // The method gets usable addresses even if the caller passes null. Both values are cleared
  // before the call, so a location without the method answers 0 and null.
  if (!answer) answer = &ownAnswer;
  if (!details) details = &ownDetails;
  *answer = 0;
  *details = nullptr;
  const int32_t status = pfaloc_call_FIPPP(file, PfaTestTransaction, kind, data, answer, details);
  return status == PFA_NO_METHOD ? int32_t{PFA_E_NO_ERROR} : status;
}

int32_t pfa_get_properties_url(pfa* file, pfaLongNarrow& url) {
  url[0] = 0;
  const int32_t status = pfaloc_call_FP(file, PfaGetPropertiesURL, url);
  pfaLongNarrow name;
  if (status == 0 && pfaIsTraced() && pfa_get_full_name_long(file, name) == 0) {
    dbg_err_info(__func__, "%s for %s", url, name);
  }
  return status;
}

int32_t pfa_properties_url(pfa* file, pfaLongNarrow& url) {
  return pfa_get_properties_url(file, url);
}

// ---- How many remote files are open

int32_t pfa_update_remote_count(pfa* file, bool opens) {
  if (!pfa_is_valid(file)) return openRemoteFiles;
  if (opens) {
    // Files on the disks of this machine don't count as remote. Files on network drives do; they
    // have the location type PFA_UNC.
    const pfa* const place = pfa_is_rooted(file) ? file : pfa_get_cur_dir();
    if (!place || place->location == PFA_STD_FILESYSTEM || place->location == PFA_STDIO) {
      return openRemoteFiles;
    }
    file->flags |= PFA_COUNTED;
  } else {
    // Only a file that was counted lowers the number. The flag decides, not the location, because
    // the current folder may have changed since the file was opened.
    if (!pfa_has_flag(file, PFA_COUNTED)) return openRemoteFiles;
    file->flags &= ~PFA_COUNTED;
  }
  // The result of the atomic addition is kept, because another thread may change the counter
  // before it is read again.
  const int32_t count = openRemoteFiles += opens ? 1 : -1;
  if (pfaIsTraced()) {
    dbg_err_info(__func__, opens ? "increment to %d for %s" : "decrement to %d for %s", count,
                 plat::ToUtf8(file->text).c_str());
  }
  return count;
}

int32_t pfa_get_remote_count() { return openRemoteFiles; }

int32_t pfa_set_remote_mounted(pfa* file, bool on) {
  if (!pfa_is_valid(file)) return 0;
  // PFA_REMOTE_KNOWN stays set in both cases; it tells a known no from a question not yet
  // answered.
  file->flags |= PFA_REMOTE_KNOWN | PFA_REMOTE;
  if (!on) file->flags &= ~PFA_REMOTE;
  return 1;
}
