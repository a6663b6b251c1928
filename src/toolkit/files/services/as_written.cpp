/*
 * Makes file records from names taken literally, and falls back to reading a name as typed input
 * only when no file is spelt exactly so.
 */
#include "toolkit/files/services/as_written.h"

#include <utility>

#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/operations.h"

pfaOwner pfaAsWritten(const char16_t* name) {
  pfa* file = nullptr;
  if (!name || pfa_alloc_zem_file(&file) != 0) return nullptr;
  pfaOwner owner(file);
  const bool isParsed = pfa_w_parse_in_location(file, -1, name, PFA_PARSE_TEXT, false) == 0 &&
                        pfa_reclassify(file) == 0;  // the name may be that of a folder
  return isParsed ? std::move(owner) : nullptr;
}

bool pfaMeansAsSpelt(pfa* file) {
  if (!pfa_is_valid(file)) return false;
  const uint32_t before = file->flags;
  // The flag has to be set before pfa_access, so that the check itself looks for the exact
  // spelling. If nothing is found, the old flags return and the record keeps its former meaning.
  file->flags |= PFA_LISTED;
  const bool isThere = pfa_access(file, 0) != 0;
  if (!isThere) file->flags = before;
  return isThere;
}

pfaOwner pfaExistingFile(const char16_t* name) {
  if (!name || !*name) return nullptr;  // the record of an empty name means the current folder
  pfaOwner file = pfaAsWritten(name);
  if (!pfaMeansAsSpelt(file.get())) file.reset(pfa_alloc_parsed_w(name));
  return file;
}
