/*
 * Reads and replaces the location of a file record, which is the front of its name together with a
 * location type. Reading calls the method that the location type has for its text. Writing parses
 * the new text into a scratch record first; pfaPutPlace then copies the location parts over, while
 * the name behind them stays.
 */
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/full_name.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/versions.h"
#include "toolkit/text/copies.h"

namespace {

int32_t getText(pfa* file, pfaMethod method, pfaText& buffer, int32_t* location) {
  buffer[0] = 0;
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  // Set before the call, so the caller learns the type even if the location has no such method;
  // pfa_get_eff_loc_type relies on this.
  if (location) *location = file->location;
  int16_t fill = 0;
  const int32_t status = pfaloc_call_FPPS(file, method, buffer, &fill, uint32_t{kPfaRoom});
  if (status != 0) buffer[0] = 0;
  return status;
}

}  // namespace

int32_t pfa_get_location(pfa* file, pfaText& buffer, int32_t* location) {
  return getText(file, PfaGetLocationString, buffer, location);
}

int32_t pfa_get_neutral_location(pfa* file, pfaText& buffer, int32_t* location) {
  return getText(file, PfaGetNeutralLocation, buffer, location);
}

int32_t pfa_get_location_a(pfa* file, char* buffer, int32_t room, int32_t* location) {
  if (!pfa_is_valid(file) || room < 1) return PFA_E_NOT_VALID;
  pfaText text;
  const int32_t status = pfa_get_location(file, text, location);
  if (!buffer) return status;
  buffer[0] = 0;
  return status != 0 ? status : pfa_wstrtos(text, buffer, room);
}

int32_t pfa_get_location_260(pfa* file, pfaNarrow& buffer, int32_t* location) {
  return pfa_get_location_a(file, buffer, sizeof(buffer), location);
}

int32_t pfaPutPlace(const pfa* from, pfa* to) {
  // The length of everything behind the location. It stays, so the new location plus this length
  // must be below kPfaRoom.
  const int32_t used = to->parts[PFA_PARTS - 1].end - to->parts[PFA_PART_LOC3].end;
  if (from->parts[PFA_PART_LOC3].end + used >= kPfaRoom) return PFA_E_INVALID_INPUT;
  pfa_drop_state(to);  // before the change, because the old location has to free its data
  return pfa_copy_loc_parts(from, to);
}

int32_t pfa_set_location_low(pfa* file, const char16_t* text, int32_t location,
                             bool cleansVersion) {
  if (!pfa_is_valid(file) || !text) return PFA_E_INVALID_INPUT;
  const int32_t before = file->location;
  pfaScratch place;
  int32_t status = PFA_E_NO_ERROR;
  // Empty text with PFA_NO_LOCATION removes the location without parsing. In the other case a
  // failed claim leaves the record untouched.
  if (!*text && location == PFA_NO_LOCATION) {
    place.location = PFA_NO_LOCATION;
  } else {
    place.location = file->location;
    status = pfa_claim_location(&place, text, nullptr, location, PFA_NO_LOCATION);
  }
  if (status == 0) status = pfaPutPlace(&place, file);
  if (status == 0 && cleansVersion && file->location != before) pfa_clean_up_version(file);
  return status;
}

int32_t pfa_set_location(pfa* file, const char16_t* text, int32_t location) {
  return pfa_set_location_low(file, text, location, true);
}

int32_t pfa_set_location_a(pfa* file, const char* text, int32_t location) {
  // Null counts as empty text here, while the wide function refuses it.
  return pfa_set_location(file, wstr_of(text ? text : "").c_str(), location);
}
