#include "toolkit/files/names/instance.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/test_reports.h"

namespace {

pfaOwner fileOf(const char16_t* name) { return pfaOwner(pfa_alloc_os_path(name)); }

std::string nameOf(const pfa* file) { return plat::ToUtf8(pfaPartView(file, PFA_PART_NAME)); }

TEST(Instances, AreSplitAndJoined) {
  const struct {
    const char16_t* file;
    const char *generic, *instance;
  } cases[] = {
      {u"BOLT-M8<BOLT>.prt", "BOLT", "BOLT-M8"},
      {u"A<B>C.prt", "A<B>C", ""},
      {u"A.prt", "A", ""},
      {u"A<B.prt", "A<B", ""},
      {u"<B>.prt", "B", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.generic);
    const pfaOwner file = fileOf(c.file);
    pfaNarrow generic, instance;
    EXPECT_EQ(pfa_split_family(file.get(), generic, instance), 0);
    EXPECT_STREQ(generic, c.generic);
    EXPECT_STREQ(instance, c.instance);
    EXPECT_EQ(pfa_remove_inst(file.get(), &instance, false), *c.instance != 0);
    EXPECT_STREQ(instance, c.instance);
    if (*c.instance) { EXPECT_EQ(nameOf(file.get()), c.generic); }
    EXPECT_FALSE(pfa_is_instance_name(file.get()));
  }
}

TEST(Instances, ArePutOnce) {
  const pfaOwner generic = fileOf(u"BOLT.prt"), instance = fileOf(u"M8.prt");
  EXPECT_EQ(pfa_put_inst(generic.get(), u"M8"), 0);
  EXPECT_EQ(nameOf(generic.get()), "M8<BOLT>");
  EXPECT_EQ(pfa_put_inst(generic.get(), u"M8"), 0);
  EXPECT_EQ(pfa_put_inst(generic.get(), u"M9"), PFA_E_ABORTED);
  EXPECT_EQ(pfa_put_generic(generic.get(), u"NUT"), PFA_E_ABORTED);
  EXPECT_EQ(pfa_put_generic(instance.get(), u"BOLT"), 0);
  EXPECT_EQ(nameOf(instance.get()), "M8<BOLT>");

  pfaText family, own;
  const std::u16string longName(40, 'x');
  EXPECT_EQ(pfa_split_family_short(fileOf((longName + u"<B>.prt").c_str()).get(), family, own),
            PFA_E_NO_SPACE);
  const pfaOwner plain = fileOf(u"A.prt");
  EXPECT_NE(pfa_put_inst(plain.get(), std::u16string(258, 'x').c_str()), 0);
  EXPECT_EQ(nameOf(plain.get()), "A");
}

TEST(Instances, GoWithTheirGenericModel) {
  const pfaOwner file = fileOf(u"BOLT.prt");
  EXPECT_EQ(pfa_add_inst_pfa(file.get(), fileOf(u"BOLT.prt").get()), PFA_E_INVALID_INPUT);
  EXPECT_EQ(pfa_add_inst_pfa(file.get(), fileOf(u"M8<BOLT>.prt").release()), 0);
  const std::string report =
      reportsOf([&] { pfa_add_inst_pfa(file.get(), fileOf(u"M9<BOLT>.prt").release()); });
  EXPECT_NE(report.find("already had one"), report.npos);

  const pfaOwner copy(pfa_duplicate(file.get()));
  pfa* instance = nullptr;
  EXPECT_EQ(pfa_take_inst_pfa(file.get(), &instance), 0);
  const pfaOwner owner(instance);
  EXPECT_EQ(nameOf(instance), "M9<BOLT>");
  EXPECT_EQ(pfa_get_inst_pfa(file.get(), &instance, false), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_get_inst_pfa(copy.get(), &instance, false), 0);
  EXPECT_NE(instance, owner.get());
}

// A location like the local disk, except that instances have files of their own, and that other
// folders are searched for them. It recognises names only while an object of this class exists.
class Library {
 public:
  static constexpr int32_t kType = 13;
  explicit Library(bool hasModels) {
    static const bool isRegistered = (registerType(), true);
    static_cast<void>(isRegistered);
    isOpen_ = true;
    hasModels_ = hasModels;
  }
  ~Library() { isOpen_ = false; }

 private:
  static inline bool isOpen_, hasModels_;

  static int32_t claim(pfa* file, const char16_t* name, const char16_t* colon, int16_t* consumed) {
    if (!isOpen_) return PFA_E_INVALID_INPUT;
    file->location = PFA_STD_FILESYSTEM;
    const int32_t status = pfaloc_call_FPPP(file, PfaClaimLocation, name, colon, consumed);
    file->location = kType;
    return status;
  }
  static int32_t hasOwnFiles(pfa*) { return 0; }
  static int32_t search(pfa*, int32_t count, void*, void*, int32_t* result) {
    *result = count == 1 && hasModels_ ? PFA_E_NO_ERROR : PFA_E_NOT_FOUND;
    return 0;
  }
  static void registerType() {
    pfa_loc_register_setup(kType);
    pfa_loc_type_inherit_methods(kType, PFA_STD_FILESYSTEM);
    pfaRegister<PfaClaimLocation, claim>(kType);
    pfaRegister<PfaLocUsesInstIndex, hasOwnFiles>(kType);
    pfaRegister<PfaLibrarySearch, search>(kType);
    pfa_loc_register_setup(0);
  }
};

TEST(Instances, TheGenericModelIsFound) {
  const TestFolder folder;
  std::ofstream(folder.path + "bolt.prt.2");
  const std::u16string place = plat::ToUtf16("C:" + folder.path);
  const auto isFound = [&](const char16_t* name) {
    return pfaOwner(pfa_find_generic(fileOf((place + name).c_str()).get())) != nullptr;
  };
  EXPECT_TRUE(isFound(u"m8<bolt>.prt"));
  EXPECT_FALSE(isFound(u"m8<nut>.prt"));
  EXPECT_FALSE(isFound(u"bolt.prt"));
  const pfaOwner local = fileOf((place + u"m8<bolt>.prt").c_str());
  pfa* same = local.get();
  EXPECT_FALSE(pfa_adjust_orphan_instance(&same));

  for (const char16_t* const name : {u"m8<bolt>.prt", u"m8<nut>.prt"}) {
    const Library library(true);
    pfa* file = pfa_alloc_parsed_w((place + name).c_str());
    ASSERT_TRUE(file && file->location == Library::kType);
    EXPECT_TRUE(pfa_adjust_orphan_instance(&file));
    const pfaOwner owner(file);
    EXPECT_EQ(nameOf(file), plat::ToUtf8(name).substr(0, nameOf(file).size()));
    pfa* instance = nullptr;
    EXPECT_EQ(pfa_get_inst_pfa(file, &instance, false), 0);
  }
  const Library library(false);
  pfa* file = pfa_alloc_parsed_w((place + u"m8<nut>.prt").c_str());
  const pfaOwner owner(file);
  EXPECT_FALSE(pfa_adjust_orphan_instance(&file));
}

TEST(Instances, ComponentsOfANameWithoutARecord) {
  const struct {
    const char16_t* name;
    const char *location, *generic, *instance, *ext;
    int32_t version;
  } cases[] = {
      {u"d\\M8<BOLT>.prt.3", "d\\", "BOLT", "M8", "prt", 3},
      {u"C:bolt", "C:", "bolt", "", "", 0},
      {u"d\\sub\\", "d\\", "sub", "", "", 0},
      {u"C:\\d\\v1.2\\", "C:\\d\\", "v1.2", "", "", 0},
      {u"C:\\", "C:\\", "", "", "", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.generic);
    for (const bool asksLocation : {false, true}) {
      pfaText location, name, instance, ext, iteration;
      int32_t version = -1;
      pfaComponents results{nullptr, nullptr, name, instance, ext, iteration, &version};
      if (asksLocation) results.location = location;
      ASSERT_EQ(pfa_parse_to_family_components(c.name, true, results), 0);
      EXPECT_EQ(asksLocation ? plat::ToUtf8(location) : c.location, c.location);
      EXPECT_EQ(plat::ToUtf8(name), c.generic);
      EXPECT_EQ(plat::ToUtf8(instance), c.instance);
      EXPECT_EQ(plat::ToUtf8(ext), c.ext);
      EXPECT_EQ(version, c.version);
    }
  }
  pfaText both = u"M8<BOLT>.prt", own;
  pfaComponents inPlace;
  inPlace.name = both;
  inPlace.instance = own;
  EXPECT_EQ(pfa_parse_to_family_components(both, true, inPlace), 0);
  EXPECT_EQ(plat::ToUtf8(both) + plat::ToUtf8(own), "BOLTM8");
  EXPECT_EQ(pfa_parse_to_family_components(std::u16string(260, 'a').c_str(), false, {}),
            PFA_E_INVALID_INPUT);
  EXPECT_EQ(pfa_parse_to_family_components(u"a", true, {}), PFA_E_INVALID_INPUT);
}

TEST(Instances, WhichOneIsMade) {
  const pfaOwner file = fileOf(u"M8<BOLT>.prt");
  set_making_instance_pfa(file.get(), u"M8");
  EXPECT_NE(reportsOf([&] { set_making_instance_pfa(file.get(), u"M8"); }).find("already set up"),
            std::string::npos);
  reset_making_instance_pfa(u"M8", true);
  EXPECT_TRUE(making_instance_pfa_set());
  reset_making_instance_pfa(u"OTHER", true);
  EXPECT_FALSE(making_instance_pfa_set());
  EXPECT_FALSE(making_instance_is_active()) << "another model is opened meanwhile";
  EXPECT_NE(reportsOf([] { reset_making_instance_pfa(u"OTHER", true); }).find("Incorrect reset"),
            std::string::npos);
  reset_making_instance_pfa(u"OTHER", false);
  EXPECT_TRUE(making_instance_is_active());
  const char16_t* name = nullptr;
  EXPECT_EQ(nameOf(get_making_instance_pfa(&name)), "M8<BOLT>");
  EXPECT_EQ(std::u16string(name), u"M8");
  set_making_instance_pfa(nullptr, nullptr);
  EXPECT_FALSE(making_instance_pfa_set());

  int contexts[2];
  EXPECT_FALSE(push_saving_context(nullptr));
  push_saving_context(&contexts[0]);
  push_saving_context(&contexts[1]);
  EXPECT_FALSE(pop_saving_context(&contexts[0]));
  EXPECT_TRUE(pop_saving_context(&contexts[1]) && top_saving_context() == &contexts[0]);
  EXPECT_TRUE(pop_saving_context(&contexts[0]) && !top_saving_context());
}

}  // namespace
