#include "toolkit/files/handles/model_data.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

#include "toolkit/editing/text_arrays.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/instance.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/memory/array.h"

namespace {

// A host whose objects are numbers, and whose takers write down what they receive.
std::multiset<intptr_t> living;
std::string given;
int32_t takers = 0;
int32_t refusals = 0;

void* newObject(intptr_t number) {
  living.insert(number);
  return reinterpret_cast<void*>(number);
}

int32_t listTakers(void*** list) {
  for (intptr_t i = 1; i <= takers; i++) xar_append(list, reinterpret_cast<void*>(i));
  return takers;
}

const pfaHost kHost = {
    .text = nullptr,
    .contextOf = [](int32_t, const char*) { return newObject(1000); },
    .takersOfType = [](void*, int32_t, int32_t, void*** list) { return listTakers(list); },
    .takersOfObjects =
        [](void*, int32_t count, void* const*, int32_t, void*** list) {
          given += std::to_string(count) + ":";
          return listTakers(list);
        },
    .give = [](void*, const char* model) -> int32_t {
      given += std::string(model) + "(" + std::to_string(nd_get_context(model)) + ") ";
      return refusals-- <= 0;
    },
    .releaseTaker = [](void** taker) { *taker = nullptr; },
    .releaseObject =
        [](void** object) {
          const auto found = living.find(reinterpret_cast<intptr_t>(*object));
          ASSERT_NE(found, living.end());
          living.erase(found);
        },
    .isOfKind = [](void* object, int64_t,
                   int32_t kind) { return reinterpret_cast<intptr_t>(object) % 10 == kind; }};

// A location that provides model data.
std::string asked;
std::vector<void*> written;

int32_t pathIndex(pfa*) { return PFA_PART_LOC3; }
int32_t none(pfa*) { return -1; }
int32_t locationText(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  return pfa_append_part(file, PFA_PART_LOC3, buffer, fill, static_cast<int32_t>(room));
}
int32_t readData(pfa* file, int32_t kind, void*** objects, void**, void**) {
  pfaNarrow name;
  EXPECT_EQ(pfa_get_file_name_masked(file, PFA_NAME_EXT, name), 0);
  asked += name + (" " + std::to_string(kind)) + "\n";
  xar_append(objects, newObject(kind));
  return 0;
}
int32_t readBatch(int32_t count, pfa* const*, int32_t, void*, void*** answers) {
  for (int32_t i = 0; i < count; i += 2) xar_append(&answers[i], newObject(i));
  return 0;
}
int32_t writeData(pfa*, int32_t count, void* const* objects) {
  written.assign(objects, objects + count);
  return 0;
}

class ModelData : public testing::Test {
 protected:
  ModelData() {
    static const bool isRegistered = [] {
      pfafs_register();
      pfa_loc_register_setup(PFA_UNI_FILESYSTEM);
      pfaRegister<PfaHostIdx, none>(PFA_UNI_FILESYSTEM);
      pfaRegister<PfaDeviceIdx, none>(PFA_UNI_FILESYSTEM);
      pfaRegister<PfaPathIdx, pathIndex>(PFA_UNI_FILESYSTEM);
      pfaRegister<PfaGetLocationString, locationText>(PFA_UNI_FILESYSTEM);
      pfaRegister<PfaGetNeutralData, readData>(PFA_UNI_FILESYSTEM);
      pfaRegister<PfaGetNeutralDataBatch, readBatch>(PFA_UNI_FILESYSTEM);
      pfaRegister<PfaPutNeutralData, writeData>(PFA_UNI_FILESYSTEM);
      return pfa_loc_register_setup(0) == 1;
    }();
    EXPECT_TRUE(isRegistered);
    pfa_set_host_callbacks(&kHost);
    given = asked = "";
    takers = 1;
    refusals = 0;
  }
  ~ModelData() override {
    EXPECT_TRUE(living.empty());
    pfa_set_host_callbacks(nullptr);
  }

  static pfaOwner fileOf(const char16_t* name, int32_t location = PFA_UNI_FILESYSTEM) {
    pfa* file = nullptr;
    pfa_alloc_zem_file(&file);
    file->location = location;
    file->objectType = OBJ_TYPE_PART;
    EXPECT_EQ(pfa_put_part(file, PFA_PART_LOC3, u"hdws:/space/"), 0);
    EXPECT_EQ(pfa_put_part(file, PFA_PART_NAME, name), 0);
    EXPECT_EQ(pfa_put_part(file, PFA_PART_EXT, u"prt"), 0);
    return pfaOwner(file);
  }
};

}  // namespace

TEST_F(ModelData, IsKeptWithItsFileAlone) {
  const pfaOwner file = fileOf(u"bolt");
  EXPECT_EQ(pfa_cache_nd_record(file.get(), 7), 0);
  EXPECT_EQ(asked, "bolt.prt 7\n");
  EXPECT_TRUE(pfa_has_nd_objects(file.get()));
  const pfaOwner copy(pfa_duplicate(file.get()));
  EXPECT_FALSE(pfa_has_nd_objects(copy.get()));
  EXPECT_EQ(pfa_get_nd_kind(copy.get()), 7);
  EXPECT_EQ(pfa_get_nd_kind2(copy.get()), -1);

  pfa_move_nd_record(file.get(), copy.get());
  EXPECT_EQ(pfa_get_nd_record(file.get()), nullptr);
  const pfaOwner other = fileOf(u"nut");
  EXPECT_EQ(pfa_copy_keeping_nd(other.get(), copy.get()), 0);
  EXPECT_TRUE(pfa_has_nd_objects(copy.get()));
  EXPECT_TRUE(pfa_same_name_ext(copy.get(), other.get()));
}

TEST_F(ModelData, ComesFromServersOnly) {
  const pfaOwner local = fileOf(u"bolt", PFA_STD_FILESYSTEM);
  int32_t status = -1;
  EXPECT_EQ(pfa_read_nd_record(local.get(), 7, &status), nullptr);
  EXPECT_EQ(status, 0);
  takers = 0;
  EXPECT_EQ(pfa_read_nd_record(fileOf(u"bolt").get(), 7, &status), nullptr);
  EXPECT_EQ(asked, "");
}

TEST_F(ModelData, IsAskedForUnderTheNameThatCounts) {
  const pfaOwner file = fileOf(u"bolt"), made = fileOf(u"m8<nut>");
  int32_t status;
  nd_model_alias_set("BOLT", u"screw", 3);
  EXPECT_STREQ(pfa_read_nd_record(file.get(), 1, &status)->model, "screw.prt");
  EXPECT_EQ(nd_model_alias_matches("bolt", 4), nullptr);
  EXPECT_EQ(std::u16string(nd_model_alias_matches_w(u"Bolt", 3)), u"screw");
  pfaText model;
  EXPECT_EQ(nd_model_alias_reverse(u"screw", model), 0);
  EXPECT_EQ(std::u16string(model), u"BOLT");
  EXPECT_EQ(nd_model_alias_reverse(u"bolt", model), PFA_E_INVALID_NAME);
  set_making_instance_pfa(made.get(), nullptr);
  const pfaModelDataOwner data = pfa_read_nd_record(file.get(), 2, &status);
  EXPECT_EQ(std::u16string(data->instance), u"m8");
  EXPECT_EQ(std::u16string(data->generic), u"nut");
  nd_model_alias_clear();
  EXPECT_STREQ(pfa_read_nd_record(file.get(), 3, &status)->model, "bolt.prt");
  EXPECT_EQ(asked, "screw.prt 1\nm8<nut>.prt 2\nbolt.prt 3\n");
  set_making_instance_pfa(nullptr, nullptr);
}

TEST_F(ModelData, KeepsWhatTheHostLeavesWithAnotherName) {
  nd_model_alias_set("bolt", u"screw", 3);
  void** array = nullptr;
  xar_append(&array, static_cast<void*>(&array));
  nd_model_alias_set_array(array);
  xar_free(&array);
  void*** kept = nullptr;
  EXPECT_EQ(nd_model_alias_array_ref(&kept), 0);
  ASSERT_EQ(xar_count(kept), 1);
  EXPECT_EQ((*kept)[0], &array);
  nd_model_alias_set_text2(std::u16string(300, 'a').c_str());
  char16_t* text = nullptr;
  EXPECT_EQ(nd_model_alias_text2_ref(&text), 0);
  EXPECT_EQ(std::u16string(text), std::u16string(259, 'a'));
  nd_model_alias_clear();
  EXPECT_FALSE(nd_model_alias_active());
  EXPECT_EQ(*kept, nullptr);
  EXPECT_EQ(nd_model_alias_id(), -1);

  nd_set_context2("bolt.prt", 5);
  EXPECT_EQ(nd_get_context2("bolt.prt"), 5);
  EXPECT_EQ(nd_get_context2("nut.prt"), 0);
  EXPECT_EQ(nd_get_context("bolt.prt"), 0);
  nd_set_context2("", 0);
}

TEST_F(ModelData, LosesTheObjectsOfOneKind) {
  const pfaOwner file = fileOf(u"bolt");
  void* objects[] = {newObject(11), newObject(12), newObject(21)};
  const pfaDependencies names[] = {str_xar_from_words("a"), str_xar_from_words("b c"),
                                   str_xar_from_words("d")};
  pfa_put_nd_record(file.get(), 3, objects, names);
  pfa_drop_nd_objects(file.get(), 1);
  const pfaModelData* data = pfa_get_nd_record(file.get());
  ASSERT_EQ(xar_count(&data->objects), 1);
  EXPECT_EQ(data->objects[0], objects[1]);
  ASSERT_EQ(xar_count(&data->dependencies), 1);
  EXPECT_STREQ(data->dependencies[0][1], "c");
  EXPECT_EQ(living, std::multiset<intptr_t>({12}));
}

TEST_F(ModelData, GoesToItsTakersWithWhatDependsOnIt) {
  takers = 3;
  refusals = 1;
  void* objects[] = {newObject(1)};
  pfaDependencies names = str_xar_from_words("bolt m8");
  constexpr int32_t kWithContext = 1;
  const std::string reports = reportsOf([&] {
    EXPECT_EQ(pfa_propagate_nd(1, objects, OBJ_TYPE_PART, "C:\\bolt.prt", kWithContext, &names, 5),
              2);
  });
  EXPECT_EQ(given,
            "1:C:\\bolt.prt(5) C:\\bolt.prt(5) C:\\bolt.prt(5) "
            "1:m8<bolt>.prt(5) m8<bolt>.prt(5) m8<bolt>.prt(5) ");
  EXPECT_EQ(reports,
            "ndinst_propagate:  : 1 out of 3 ND instantiators failed for C:\\bolt.prt "
            "(ORDER_DEBUG)\n");
  EXPECT_EQ(nd_get_context("C:\\bolt.prt"), 0);
  str_xar_free(&names);
  living.clear();
}

TEST_F(ModelData, OfSeveralFilesIsReadAtOnce) {
  const pfaOwner a = fileOf(u"a"), b = fileOf(u"b"), local = fileOf(u"c", PFA_STD_FILESYSTEM);
  pfa* files[] = {a.get(), b.get(), local.get()};
  EXPECT_EQ(pfa_refresh_nd_records(2, files, 7), 0);
  EXPECT_TRUE(pfa_has_nd_objects(a.get()));
  EXPECT_FALSE(pfa_has_nd_objects(b.get()));
  EXPECT_EQ(pfa_refresh_nd_records(3, files, 7), PFA_E_INVALID_INPUT);
  EXPECT_FALSE(pfa_has_nd_objects(a.get()));
}

TEST_F(ModelData, IsWrittenWhenItsFileGoes) {
  int objects[3];
  void* const first[] = {&objects[0]};
  void* const last[] = {&objects[1], &objects[2]};
  written.clear();
  {
    const pfaOwner file = fileOf(u"bolt");
    pfa_queue_nd_put(file.get(), 1, first);
    pfa_queue_nd_put(file.get(), 2, last);
    EXPECT_TRUE(written.empty());
  }
  EXPECT_EQ(written, std::vector<void*>(last, last + 2));
}

TEST_F(ModelData, NeedsNoHost) {
  pfa_set_host_callbacks(nullptr);
  const pfaOwner file = fileOf(u"bolt");
  EXPECT_EQ(pfa_cache_nd_record_all(file.get()), 0);
  EXPECT_EQ(pfa_propagate_cached_nd(file.get(), 1), PFA_E_NOT_FOUND);
  void* object = &object;
  EXPECT_EQ(pfa_propagate_nd(1, &object, OBJ_TYPE_PART, "bolt.prt", 0, nullptr, 0), 0);
}
