#include "toolkit/files/names/type_of_file.h"

#include <gtest/gtest.h>

#include <fstream>
#include <functional>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/names/content_hint.h"
#include "toolkit/files/names/instance.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/test_reports.h"

namespace {

pfaOwner fileOf(const char16_t* name) { return pfaOwner(pfa_alloc_os_path(name)); }

TEST(TypeOfFile, NamesGetTheExtensionOfAType) {
  const std::u16string longName(257, 'a');
  const struct {
    std::u16string name;
    int32_t type;
    const char *file, *ext;  // null: the name is refused
    int32_t typeOfFile;
  } cases[] = {
      {u"bolt", OBJ_TYPE_PART, "bolt", "PRT", OBJ_TYPE_PART},
      {u"bolt.Prt", OBJ_TYPE_PART, "bolt", "Prt", OBJ_TYPE_PART},
      {u"my.bolt", OBJ_TYPE_PART, "my.bolt", "PRT", OBJ_TYPE_PART},
      {u"bolt.asm", OBJ_TYPE_PART, "bolt", "asm", OBJ_TYPE_ASSEMBLY},
      {u"bolt.prt", OBJ_TYPE_PLAIN, "bolt", "prt", OBJ_TYPE_FOREIGN_PART},
      {u"bolt.prt", OBJ_TYPE_ALL, "bolt", "prt", OBJ_TYPE_PART},
      {u"bolt", OBJ_TYPE_ALL, nullptr, nullptr, 0},
      {u"bolt", OBJ_TYPE_NO_SUCH_EXT, nullptr, nullptr, 0},
      {u"bolt", 1005, "bolt", "", OBJ_TYPE_PLAIN},
      {longName, OBJ_TYPE_PART, nullptr, nullptr, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(plat::ToUtf8(c.name) + " " + std::to_string(c.type));
    const pfaOwner file(pfa_alloc_wfile_of_type(c.name.c_str(), c.type));
    ASSERT_EQ(file != nullptr, c.file != nullptr);
    if (!file) continue;
    EXPECT_EQ(plat::ToUtf8(pfaPartView(file.get(), PFA_PART_NAME)), c.file);
    EXPECT_EQ(plat::ToUtf8(pfaPartView(file.get(), PFA_PART_EXT)), c.ext);
    EXPECT_EQ(pfa_get_obj_type(file.get()), c.typeOfFile);
  }
  EXPECT_EQ(reportsOf([] { pfaOwner(pfa_alloc_wfile_of_type(u"my.bolt", OBJ_TYPE_PART)); }),
            "pfa_alloc_wfile_of_type:  File name my.bolt of type PRT shouldn't have dots\n");
}

TEST(TypeOfFile, FollowsTheName) {
  const pfaOwner file = fileOf(u"C:\\a\\bolt.prt");
  EXPECT_EQ(pfa_put_obj_type_keep_ext(file.get(), OBJ_TYPE_ASSEMBLY), PFA_E_ERROR);
  EXPECT_EQ(pfa_put_obj_type_keep_ext(file.get(), OBJ_TYPE_FOREIGN_PART), 0);
  EXPECT_EQ(pfa_put_ext(file.get(), u"asm"), 0);
  EXPECT_EQ(file->objectType, OBJ_TYPE_ASSEMBLY);
  EXPECT_EQ(pfa_put_name(file.get(), u"my bolt"), 0);
  EXPECT_EQ(file->objectType, OBJ_TYPE_PLAIN);
  EXPECT_EQ(pfa_put_ext(file.get(), nullptr), 0);
  EXPECT_FALSE(pfa_has_ext(file.get()));
  EXPECT_EQ(pfa_put_ext(file.get(), u"asm"), 0);
  EXPECT_EQ(pfa_put_name(file.get(), std::u16string(32, 'a').c_str()), 0);
  EXPECT_EQ(file->objectType, OBJ_TYPE_PLAIN);
  EXPECT_EQ(pfa_put_name(file.get(), std::u16string(300, 'a').c_str()), PFA_E_INVALID_INPUT);
  EXPECT_EQ(pfa_name_len(file.get()), 32);
}

TEST(TypeOfFile, OfAFolderWithAName) {
  const pfaOwner model = fileOf(u"C:\\parts\\bolt.prt");
  const struct {
    const char* what;
    std::function<int32_t(pfa*)> change;
    const char* name;
    int32_t type;
  } cases[] = {
      {"a name", [](pfa* dir) { return pfa_put_name(dir, u"bolt"); }, "C:\\work\\new\\bolt",
       OBJ_TYPE_PLAIN},
      {"a name and a type",
       [](pfa* dir) {
         const int32_t status = pfa_put_name(dir, u"bolt");
         return status != 0 ? status : pfa_put_obj_type(dir, OBJ_TYPE_PART);
       },
       "C:\\work\\new\\bolt.prt", OBJ_TYPE_PART},
      {"that of another file", [&](pfa* dir) { return pfa_copy_name_ext(model.get(), dir); },
       "C:\\work\\new\\bolt.prt", OBJ_TYPE_PART},
      {"an extension", [](pfa* dir) { return pfa_put_ext(dir, u"prt"); }, "C:\\work\\new.prt",
       OBJ_TYPE_PART},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const pfaOwner dir(pfa_alloc_dir("C:/work/new"));
    EXPECT_EQ(c.change(dir.get()), 0);
    pfaText name;
    EXPECT_EQ(pfa_get_full_wname(dir.get(), name), 0);
    EXPECT_EQ(plat::ToUtf8(name), c.name);
    EXPECT_EQ(dir->objectType, c.type);
  }
}

TEST(TypeOfFile, FollowsNameAndExtensionPutTogether) {
  const std::u16string longName = std::u16string(300, 'a') + u".asm";
  const struct {
    const char16_t *before, *tail;
    int32_t status;
    const char* name;
    int32_t type;
  } cases[] = {
      {u"bolt.prt.3", u"nut.asm", 0, "nut.asm.3", OBJ_TYPE_ASSEMBLY},
      {u"bolt.prt.3", u"nut", 0, "nut.prt.3", OBJ_TYPE_PART},
      {u"bolt.prt", u"nut.PRT", 0, "nut.prt", OBJ_TYPE_PART},
      {u"bolt.lumo", u"nut.prt", 0, "nut.prt", OBJ_TYPE_FOREIGN_PART},
      {u"bolt.prt", longName.c_str(), PFA_E_INVALID_INPUT, "bolt.prt", OBJ_TYPE_PART},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(plat::ToUtf8(c.before) + " " + plat::ToUtf8(c.tail));
    const pfaOwner file = fileOf(c.before);
    EXPECT_EQ(pfa_put_name_ext(file.get(), c.tail), c.status);
    pfaText name;
    EXPECT_EQ(pfa_get_file_wname_masked(file.get(), PFA_WHOLE_FILE, name), 0);
    EXPECT_EQ(plat::ToUtf8(name), c.name);
    EXPECT_EQ(file->objectType, c.type);
  }
}

TEST(TypeOfFile, EntriesMayTellTheirFamily) {
  const pfaOwner dir(pfa_alloc_dir("C:/parts"));
  for (const bool tellsInstances : {false, true}) {
    pfaScratch entry;  // as read from a location that doesn't parse its names
    EXPECT_EQ(pfa_put_part(&entry, PFA_PART_NAME, u"M8<BOLT>"), 0);
    EXPECT_EQ(pfa_put_part(&entry, PFA_PART_EXT, u"prt"), 0);
    EXPECT_EQ(pfa_complete_dir_entry(dir.get(), &entry, false, tellsInstances), 0);
    EXPECT_EQ(pfa_is_instance_name(&entry), tellsInstances);
    EXPECT_EQ(entry.objectType == OBJ_TYPE_PART, tellsInstances);
    EXPECT_TRUE(pfa_same_dir(dir.get(), &entry));
  }
}

TEST(TypeOfFile, SubclassGoesWithCopiesAndTheInstance) {
  const pfaOwner file = fileOf(u"C:\\a\\bolt.prt");
  int32_t subclass = -1;
  EXPECT_EQ(pfa_get_file_subclass_quickly(file.get(), &subclass), PFA_E_NOT_FOUND);
  pfa* instance = fileOf(u"M8<bolt>.prt").release();
  pfa_add_inst_pfa(file.get(), instance);
  EXPECT_EQ(pfa_put_subclass(file.get(), 0), 0);
  EXPECT_TRUE(pfa_has_subclass(instance));
  const pfaOwner copy(pfa_duplicate(file.get()));
  EXPECT_EQ(pfa_get_file_subclass_quickly(copy.get(), &subclass), 0);
  EXPECT_EQ(subclass, 0);
}

TEST(TypeOfFile, LimitOfTwoGigabytes) {
  const int32_t before = pfa_get_limit_filesize_mode();
  const std::tuple<int32_t, bool, bool> cases[] = {
      {0, false, false}, {1, false, true}, {2, true, true}, {3, false, true}, {4, true, true}};
  for (const auto& [mode, all, tagged] : cases) {
    pfa_set_limit_filesize_mode(mode);
    EXPECT_EQ(get_limit_filesize_to_2GB_in_PFA(), all) << mode;
    EXPECT_EQ(get_limit_filesize_to_2GB_in_QTV(), tagged) << mode;
  }
  pfa_set_limit_filesize_mode(before);
}

TEST(ContentHints, AreCopiedWithTheRecord) {
  pfaOwner file = fileOf(u"C:\\a\\notes.txt");
  const pfaOwner model = fileOf(u"C:\\a\\Bolt.PRT.3"), foreign = fileOf(u"C:\\a\\Bolt.SLDPRT");
  pfaContentHints hints;
  EXPECT_EQ(pfa_get_content_hints(file.get(), &hints), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_set_content_hints_pfa(file.get(), nullptr, 4, 0, nullptr, 0, nullptr),
            PFA_E_INVALID_INPUT);
  {
    const std::string text = "one";
    const pfaHintProperty properties[] = {{7, text.c_str()}, {8, nullptr}};
    EXPECT_EQ(pfa_set_content_hints_pfa(file.get(), model.get(), 12, 5, u"hint", 2, properties), 0);
  }
  const pfaOwner copy(pfa_duplicate(file.get()));
  file.reset();
  ASSERT_EQ(pfa_get_content_hints(copy.get(), &hints), 0);
  EXPECT_EQ(std::u16string(hints.model), u"bolt.prt");
  EXPECT_EQ(std::u16string(hints.text), u"hint");
  EXPECT_EQ(hints.kind, 12u);
  EXPECT_EQ(hints.flags, 5u);
  ASSERT_EQ(hints.propertyCount, 2);
  EXPECT_STREQ(hints.properties[0].text, "one");
  EXPECT_TRUE(pfa_hints_kind_is_4(copy.get()));

  EXPECT_EQ(pfa_set_content_hints_pfa(copy.get(), foreign.get(), 1, 0, nullptr, 10, nullptr), 0);
  pfa_get_content_hints(copy.get(), &hints);
  EXPECT_EQ(std::u16string(hints.model), u"Bolt.SLDPRT");
  EXPECT_EQ(std::u16string(hints.text), u"GENERAL");
  EXPECT_EQ(hints.propertyCount, 0);
}

TEST(ContentHints, AFileIsAttachedToAModel) {
  const TestFolder folder;
  std::ofstream(folder.path + "from.txt") << "text";
  const std::u16string place = plat::ToUtf16("C:" + folder.path);
  EXPECT_EQ(pfa_attach_wfile((place + u"from.txt").c_str(), (place + u"to.txt.7").c_str(),
                             u"bolt.prt", 4, nullptr),
            0);
  std::string text;
  std::ifstream(folder.path + "to.txt") >> text;
  EXPECT_EQ(text, "text");
  EXPECT_EQ(pfa_attach_wfile(nullptr, u"a", nullptr, 0, nullptr), PFA_E_INVALID_INPUT);
}

}  // namespace
