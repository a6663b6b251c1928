// Fuzz test for parsing damaged file names; see foundation/fuzz/fuzz.h.
#include "foundation/fuzz/fuzz.h"

#include "platform/plat/text.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/parse_location.h"
#include "toolkit/files/names/versioned_name_models.h"

namespace {

using View = std::u16string_view;

void check(bool holds, const char* what, View name) {
  // A broken rule ends the process, so the run stops at the very input that broke it, and the
  // message shows the name.
  if (holds) return;
  fprintf(stderr, "Wrong: %s: %s\n", what, plat::ToUtf8(name).c_str());
  abort();
}

std::u16string nameOf(const std::string& bytes) {
  return plat::ToUtf16(bytes.c_str());  // up to the first zero byte
}

// Parses a name, writes the result as a text, and checks that parsing this text gives the same
// name.
void parseWhole(const std::string& bytes) {
  const std::u16string name = nameOf(bytes);
  pfaScratch file, again;
  pfaText text, neutral, next;
  if (pfa_w_parse_in_location(&file, -1, name.c_str(), PFA_PARSE_TEXT, false) != 0) {
    // After a refusal the record must be empty, because a half-stored name would mean another
    // file.
    check(!pfa_has_location(&file, nullptr) && !pfa_has_part(&file, PFA_PART_NAME),
          "what was refused", name);
    return;
  }
  int32_t end = 0;
  // The parts lie in one text without gaps or overlaps: each begins where the one before it ended.
  // pfaPartView subtracts start from end and relies on this order.
  for (const pfa::Range part : file.parts) {
    check(part.start == end && part.end >= end && part.end < kPfaRoom, "the order of parts", name);
    end = part.end;
  }
  // Writes the folder in its neutral form and reads it back with the same location type. The
  // second parse may refuse the text, but if it accepts it, the result must be a folder that is
  // written identically.
  if (pfa_get_neutral_location(&file, neutral) == 0 && *neutral &&
      pfa_w_parse_in_location(&again, file.location, neutral, PFA_PARSE_TEXT, false) == 0) {
    check(pfa_is_dir(&again), "a folder", neutral);
    check(pfa_get_neutral_location(&again, next) == 0 && View(next) == neutral, "the place",
          neutral);
  }
  if (pfa_get_full_name_low(&file, text, false, PFA_WHOLE_NAME) != 0) {
    check(!*text, "nothing is cut", name);
  } else if (pfa_w_parse_in_location(&again, file.location, text, PFA_PARSE_TEXT, false) == 0) {
    check(pfa_get_full_name_low(&again, next, false, PFA_WHOLE_NAME) == 0 && View(next) == text,
          "the whole name", std::u16string(text) + u"   of " + name);
  }
  // Turns a folder into a plain file, or the other way round. Nothing is checked afterwards; only
  // a crash would show.
  file.objectType == OBJ_TYPE_DIR ? pfa_put_obj_type(&file, OBJ_TYPE_PLAIN)
                                  : pfa_put_obj_type(&file, OBJ_TYPE_DIR);
}

void parseTail(const std::string& bytes) {
  std::u16string name = nameOf(bytes);
  pfaScratch file;
  pfaText text;
  if (pfa_w_parse_in_location(&file, PFA_NO_LOCATION, name.c_str(), PFA_PARSE_TEXT, false) != 0) {
    return;
  }
  // Without a location the whole name is the tail, so only an empty name becomes a folder here.
  if (pfa_is_dir(&file)) return;
  check(pfa_get_full_name_low(&file, text, false, PFA_WHOLE_FILE) == 0 && text == name,
        "what follows the folder", name);

  pfaNameParts parts;
  // The results from here on aren't compared with anything. The calls have to get through damaged
  // input, also with null for the parts that a caller doesn't want.
  pfa_parse_filename_tail(name, true, &parts);
  pfaText folder, instance, generic, ext, version;
  parse_model_name(name.c_str(), folder, instance, generic, ext, nullptr);
  parse_family_filename_xbuffer(name.c_str(), folder, instance, generic, ext, version);
  parse_family_name(name.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr);
  generic_model_file_name(name.c_str(), folder);
  split_path_w(name.c_str(), folder, instance, generic, ext, version, nullptr);
  parse_filename_a(bytes.c_str(), nullptr, nullptr, nullptr, nullptr);
}

void substitute(const std::string& bytes) {
  const std::u16string name = nameOf(bytes);
  // The buffer holds kPfaRoom units including the terminator, so a longer name can't be copied.
  if (name.size() >= kPfaRoom) return;
  pfaText text;
  text[name.copy(text, kPfaRoom)] = 0;
  pfa_substitute_name(text);
  pfafs_add_default_drive(text, nullptr);
  // Taken after the variables and the drive were put in, since both can lengthen the text.
  // Collapsing may only shorten it.
  const std::u16string before = text;
  wpath_collapse_dotdot(text);
  check(View(text).size() <= before.size(), "fewer names", before);
}

std::vector<fuzz::Reader> makeReaders() {
  // Each reader has a name, a function and the inputs to start from, which cover the different
  // forms of names.
  return {
      {"names",
       parseWhole,
       {"C:\\parts\\.\\..\\bolt.prt.3", "/////host///C/dir/a|B", "\\\\srv\\share\\dir\\a.b",
        "///C|a/b/..", "$x/dir::c:/a", "stdio://out", "\\\\?\\C:\\a",
        std::string(250, 'a') + "/b.c"}},
      {"tails",
       parseTail,
       {"M8<BOLT>.prt.3", "a||b.c|d|e", ".a..b.-12", "a\\b.c;4", std::string(200, 'a') + ".b.1"}},
      {"variables", substitute, {"~/a/../b/$HOME/c", "$HOME.$PATH]$", "/a/b/../../../c/.."}},
  };
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
