/*
 * Checks the functions for remote files against a small server location that the fixture registers
 * for PFA_UNI_FILESYSTEM, so no server for product data is needed. Names go through the library's
 * parser; claimServer takes the front of a name with a known prefix, and writeServer gives it
 * back. The registered methods, the host callbacks, the name check and the counter belong to the
 * whole process and outlast a single test.
 */
#include "toolkit/files/names/remote.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/test_reports.h"

namespace {

using View = std::u16string_view;

// A location for names of a server: everything up to the last '/' becomes a single part.
int32_t claimServer(pfa* file, const char16_t* name, const char16_t*, int16_t* consumed) {
  const View text = name;
  if (!pfa_loc_prefix_matches(name, 0)) return PFA_E_INVALID_INPUT;
  const size_t length = consumed ? text.rfind(u'/') + 1 : text.size();
  if (consumed) *consumed = static_cast<int16_t>(length);
  return pfaPutPart(file, PFA_PART_LOC3, text.substr(0, length));
}
int32_t writeServer(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  return pfa_append_part(file, PFA_PART_LOC3, buffer, fill, static_cast<int32_t>(room));
}
int32_t pathPart(pfa*) { return PFA_PART_LOC3; }
// Repeats `kind` as the answer, which shows that the call arrived here with its arguments in
// order.
int32_t testTransaction(pfa*, int32_t kind, void*, int32_t* answer, void**) {
  return *answer = kind, 0;
}
int32_t url(pfa*, char* text) { return strcpy(text, "http://x"), 0; }

// Models in memory have the names of their files, so this location recognises no name as its own.
int32_t claimNothing(pfa*, const char16_t*, const char16_t*, int16_t*) {
  return PFA_E_INVALID_INPUT;
}

struct RemoteFiles : testing::Test {
  static void SetUpTestSuite() {
    pfa_loc_register_setup(PFA_UNI_FILESYSTEM);
    pfaRegister<PfaClaimLocation, claimServer>(PFA_UNI_FILESYSTEM);
    pfaRegister<PfaGetLocationString, writeServer>(PFA_UNI_FILESYSTEM);
    pfaRegister<PfaGetNeutralLocation, writeServer>(PFA_UNI_FILESYSTEM);
    pfaRegister<PfaPathIdx, pathPart>(PFA_UNI_FILESYSTEM);
    pfaRegister<PfaTestTransaction, testTransaction>(PFA_UNI_FILESYSTEM);
    pfaRegister<PfaGetPropertiesURL, url>(PFA_UNI_FILESYSTEM);
    pfa_loc_register_setup(0);
    pfa_loc_register_setup(PFA_IN_SESSION);
    // The claim method is registered after the inheritance, to take the place of the disk's.
    // Otherwise the session could claim a name such as C:/a/x.prt for itself.
    pfa_loc_type_inherit_methods(PFA_IN_SESSION, PFA_STD_FILESYSTEM);
    pfaRegister<PfaClaimLocation, claimNothing>(PFA_IN_SESSION);
    pfa_loc_register_setup(0);
  }
  static void TearDownTestSuite() { pfa_set_host_callbacks(nullptr); }
};

pfaOwner parsed(const char* name) { return pfaOwner(pfa_alloc_parsed_raw(name)); }

TEST_F(RemoteFiles, SpacesAreToldByTheirPrefix) {
  // The last row has the letters of a prefix inside the name, where they don't count.
  const struct {
    const char* name;
    bool isOwn, isOlder, isThird, isServer, isAny;
  } cases[] = {{"hdws://alpha/beta/x.prt", true, false, false, true, true},
               {"hdpub://alpha/x.prt", false, false, false, true, true},
               {"mgws://alpha/x.prt", true, true, false, false, true},
               {"mgcs://alpha/x.prt", false, true, false, false, true},
               {"kob://alpha/x.prt", true, false, true, false, true},
               {"C:/hdws/x.prt", false, false, false, false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const pfaOwner file = parsed(c.name);
    ASSERT_TRUE(file);
    EXPECT_EQ(pfa_in_pdm_workspace(file.get()), c.isOwn);
    EXPECT_EQ(pfa_in_mg_loc(file.get()), c.isOlder);
    EXPECT_EQ(pfa_in_kob_loc(file.get()), c.isThird);
    EXPECT_EQ(pfa_in_hd_loc(file.get()), c.isServer);
    EXPECT_EQ(pfa_in_pdm_location(file.get()), c.isAny);
    EXPECT_EQ(pfa_check_pdm_name(file.get()), c.isAny ? 91 : 0);
    pfaText server;
    EXPECT_EQ(pfa_get_pdm_server(file.get(), server), c.isAny ? 0 : PFA_E_INVALID_INPUT);
    EXPECT_EQ(View(server), c.isAny ? u"alpha" : u"");
  }
  // The call returns the previous value, true. The switch is set back below because other tests
  // share it.
  EXPECT_TRUE(pfa_set_pdm_name_check(false));
  EXPECT_EQ(pfa_check_pdm_name(parsed("kob://alpha/x.prt").get()), 0);
  pfa_set_pdm_name_check(true);
}

TEST_F(RemoteFiles, AModelInSessionLiesWhereItsNameSays) {
  const pfaOwner file = parsed("C:/a/x.prt");
  // Only the type is changed, so the name still says C:/a/x.prt. pfa_get_eff_loc_type parses that
  // name again and finds the disk, while pfaloc_is_type sees just the stored type.
  file->location = PFA_IN_SESSION;
  int32_t location = -1;
  EXPECT_EQ(pfa_get_eff_loc_type(file.get(), nullptr, &location), 0);
  EXPECT_EQ(location, PFA_STD_FILESYSTEM);
  EXPECT_TRUE(pfaloc_is_type_effective(file.get(), PFA_STD_FILESYSTEM));
  EXPECT_FALSE(pfaloc_is_type(file.get(), PFA_STD_FILESYSTEM));
  EXPECT_TRUE(pfaloc_is_local_filesystem(file.get()));
  pfaText name;
  EXPECT_EQ(pfa_get_file_wname_masked(file.get(), PFA_WITHOUT_HOST, name), 0);
  EXPECT_EQ(plat::ToUtf8(name), "C:\\a\\x.prt");
}

const char16_t* spaceText(const char16_t* name) {
  return View(name) == u"PDM_WORKSPACE" ? u"hdws://s/own/" : u"hdpub://s/all/";
}

TEST_F(RemoteFiles, TheProgramTellsWhereTheSpacesAre) {
  pfaText text;
  // No host function is set yet, so the spaces are unknown; this has to come before
  // pfa_set_host_callbacks.
  EXPECT_EQ(pfa_get_pdm_workspace(text), PFA_E_INVALID_NAME);
  const pfaOwner file = parsed("hdws://s/own/x.prt"), other = parsed("hdws://s/x.prt");
  pfaScratch found;
  EXPECT_FALSE(pfa_other_pdm_space(file.get(), &found));
  pfaHost host = {};
  host.text = spaceText;
  pfa_set_host_callbacks(&host);
  EXPECT_TRUE(pfa_name_in_pdm_space(u"hdpub://s/all/x"));
  EXPECT_FALSE(pfa_name_in_pdm_space(u"hdpub://s/x"));
  ASSERT_TRUE(pfa_other_pdm_space(file.get(), &found));
  EXPECT_EQ(pfa_get_location(&found, text), 0);
  EXPECT_EQ(View(text), u"hdpub://s/all/");
  EXPECT_FALSE(pfa_other_pdm_space(other.get(), &found));
}

TEST_F(RemoteFiles, NoRelativeNameLeadsToAnotherServer) {
  const pfaOwner own = parsed("hdws://s/own/"), top = parsed("hdws://s/");
  pfaScratch found;
  pfaText text;
  ASSERT_EQ(pfa_descend(own.get(), u"../x/", &found), 0);
  EXPECT_EQ(pfa_get_location(&found, text), 0);
  EXPECT_EQ(View(text), u"hdws://s/x/");
  EXPECT_EQ(pfa_descend(top.get(), u"../x/", &found), PFA_E_ROOT_DIR);
}

TEST_F(RemoteFiles, AreCountedWhileTheyAreOpen) {
  const pfaOwner file = parsed("hdws://s/x.prt"), local = parsed("C:/x.prt");
  // A file on the disk doesn't count, so this call just reads the number, which needn't be 0 here.
  const int32_t before = pfa_update_remote_count(local.get(), true);
  EXPECT_EQ(pfa_update_remote_count(file.get(), true), before + 1);
  EXPECT_EQ(pfa_update_remote_count(file.get(), true), before + 2);
  EXPECT_EQ(pfa_get_remote_count(), before + 2);
  EXPECT_EQ(pfa_update_remote_count(file.get(), false), before + 1);
  // PFA_COUNTED is one bit: two openings add 2, the first closing clears it, and the second then
  // changes nothing.
  EXPECT_EQ(pfa_update_remote_count(file.get(), false), before + 1);
  EXPECT_EQ(pfa_update_remote_count(local.get(), false), before + 1);
}

TEST_F(RemoteFiles, WhatWasSetIsntAskedFor) {
  const pfaOwner file = parsed("C:/x.prt");
  EXPECT_FALSE(pfa_is_remote_mounted(file.get()));
  // The file is on C:, yet the stored answer is returned, which shows that nothing is looked up.
  EXPECT_EQ(pfa_set_remote_mounted(file.get(), true), 1);
  EXPECT_TRUE(pfa_is_remote_mounted(file.get()));
  EXPECT_EQ(pfa_set_remote_mounted(file.get(), false), 1);
  EXPECT_FALSE(pfa_is_remote_mounted(file.get()));
}

TEST_F(RemoteFiles, TransactionsBelongToTheirLocation) {
  const pfaOwner file = parsed("hdws://s/x.prt"), local = parsed("C:/x.prt");
  int32_t answer = 7;
  EXPECT_EQ(pfa_test_transaction(file.get(), 3, nullptr, &answer, nullptr), 0);
  EXPECT_EQ(answer, 3);
  // The answer is 0 and not the 3 left from the call before, because it is cleared before the
  // location is asked.
  EXPECT_EQ(pfa_test_transaction(local.get(), 3, nullptr, &answer, nullptr), 0);
  EXPECT_EQ(answer, 0);
  EXPECT_EQ(pfa_open_transaction(local.get(), 3, nullptr), 0);
  pfaLongNarrow address;
  EXPECT_EQ(pfa_get_properties_url(file.get(), address), 0);
  EXPECT_STREQ(address, "http://x");
  // A missing method is an error for the address, though it was none for the transactions above.
  EXPECT_EQ(pfa_get_properties_url(local.get(), address), PFA_NO_METHOD);
}

TEST_F(RemoteFiles, HostsThatAreThisOne) {
  pfaScratch file;
  const auto isLocal = [&file](const std::string& host) {
    EXPECT_EQ(pfa_put_part(&file, PFA_PART_LOC1, plat::ToUtf16(host).c_str()), 0);
    return pfa_is_local_host(&file);
  };
  std::string own = pfa_computer_name();
  ASSERT_FALSE(own.empty());
  EXPECT_EQ(isLocal(""), 1);
  EXPECT_EQ(isLocal(own), 1);
  std::transform(own.begin(), own.end(), own.begin(), toupper);
  EXPECT_EQ(isLocal(own), 1);
  EXPECT_EQ(isLocal("c"), 1);
  // Names ending in .invalid are reserved and never resolve, so the result doesn't depend on the
  // network.
  EXPECT_EQ(isLocal("no-such-host.invalid"), 0);
  // The host part still names the other computer; now the location type alone decides.
  file.location = PFA_STDIO;
  EXPECT_EQ(pfa_is_local_host(&file), 1);
  EXPECT_EQ(pfa_is_local_host(nullptr), -1);
}

TEST_F(RemoteFiles, ThePreferredSpaceIsWholeOrNone) {
  EXPECT_STREQ(pfa_set_pdm_preferred_space("own"), "own");
  // 83 characters and the closing zero fill the room of 84 exactly; 84 characters are dropped
  // whole.
  EXPECT_STREQ(pfa_set_pdm_preferred_space(std::string(83, 's').c_str()),
               std::string(83, 's').c_str());
  EXPECT_STREQ(pfa_set_pdm_preferred_space(std::string(84, 's').c_str()), "");
  pfa_set_pdm_preferred_space("own");
  // A null argument asks nobody but still clears what was stored.
  EXPECT_EQ(pfa_query_pdm_preferred_space(nullptr), 1);
  EXPECT_STREQ(pfa_pdm_preferred_space(), "");
}

}  // namespace
