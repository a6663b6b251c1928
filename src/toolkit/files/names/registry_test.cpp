#include <gtest/gtest.h>

#include "toolkit/files/names.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/test_location.h"
#include "toolkit/files/test_reports.h"

namespace {

constexpr int32_t kOther = 16;  // a location type that only these tests register

int32_t size(pfa*, int64_t* size) { return *size = 7, 0; }
int32_t change(pfa*, int32_t mode) { return mode; }
int32_t supports(pfa*, int32_t method) { return method == PfaChmod; }
int32_t batch(int32_t a, void* b, int32_t c, void*, int32_t* sum) {
  *sum = a + c;
  return b ? 0 : PFA_E_INVALID_INPUT;
}
int32_t read(pfa*, pfa_stream* stream, void* buffer, int32_t* got, int32_t count) {
  *static_cast<const void**>(buffer) = stream->handle;
  return *got = count, 0;
}
int32_t copy(pfa*, pfa_stream* from, pfa*, pfa_stream* to, const char*, int32_t* end) {
  std::swap(from->handle, to->handle);
  return *end = 1, 0;
}
int32_t info(pfa*, pfa_stream* stream, pfa*, int32_t, int32_t, int32_t, void* leaves, void*,
             void*) {
  stream->handle = leaves;
  return 0;
}

int32_t claim(pfa*, const char16_t* name, const char16_t*, int16_t* consumed) {
  if (consumed) *consumed = 5;
  return std::u16string_view(name).starts_with(u"gone:") ? 0 : PFA_E_INVALID_INPUT;
}

void registerOther() {
  static const bool isRegistered = [] {
    pfa_loc_register_setup(kOther);
    pfaRegister<PfaGetFileSize, size>(kOther);
    pfaRegister<PfaChmod, change>(kOther);
    pfaRegister<PfaReadFile, read>(kOther);
    pfaRegister<PfaCopyThruCookie, copy>(kOther);
    pfaRegister<PfaDirGetEntryInfo, info>(kOther);
    pfaRegister<PfaGetNeutralDataBatch, batch>(kOther);
    return pfa_loc_register_setup(0) == 1;
  }();
  EXPECT_TRUE(isRegistered);
}

struct OtherFile : pfa {
  OtherFile() {
    registerOther();
    location = kOther;
  }
};

TEST(FileLocations, EveryMethodHasItsArguments) {
  EXPECT_EQ(std::size(kPfaCalls), 38u);
  ASSERT_EQ(std::size(kPfaMethods), 102u);
  for (const pfaMethodRow& row : kPfaMethods) EXPECT_GE(row.call, 0) << row.name;
  // Other programs use these numbers, so they must not change. This checks some from each part of
  // the range.
  EXPECT_EQ(PfaFgetc, 6);
  EXPECT_EQ(PfaDirCacheEligible, 33);
  EXPECT_EQ(PfaMakeParent, 49);
  EXPECT_EQ(PfaGetFileVersion, 70);
  EXPECT_EQ(PfaInvalidateCache, 101);
  EXPECT_EQ(kPfaMethods[PfaRenameFiles].call, 23);
  EXPECT_EQ(kPfaMethods[PfaGet2ndContentMsg].call, 35);
  EXPECT_EQ(kPfaMethods[PfaGetNeutralDataBatch].call, 37);
}

TEST(FileLocations, CallsBringTheirArguments) {
  OtherFile file;
  int64_t bytes = 0;
  EXPECT_EQ(pfaloc_call_FP(&file, PfaGetFileSize, &bytes), 0);
  EXPECT_EQ(bytes, 7);
  EXPECT_EQ(pfaloc_call_FI(&file, PfaChmod, -3), -3);
  int32_t sum = 0;
  EXPECT_EQ(pfaloc_call_batch(kOther, PfaGetNeutralDataBatch, 4, &file, -5, nullptr, &sum), 0);
  EXPECT_EQ(sum, -1);
}

TEST(FileLocations, OnlyTheDeclaredCallReachesAMethod) {
  OtherFile file;
  int32_t status = 0;
  EXPECT_EQ(reportsOf([&] { status = pfaloc_call_FP(&file, PfaChmod, &file); }),
            "pfaloc_get_func_low:  tried to call PfaChmod with attrs 17\n");
  EXPECT_EQ(status, PFA_NO_METHOD);
  EXPECT_EQ(reportsOf([&] { status = pfaloc_call_F(&file, static_cast<pfaMethod>(102)); }),
            "pfaloc_get_func_low:  no such method 102\n");
  EXPECT_EQ(status, PFA_NO_METHOD);
  EXPECT_EQ(reportsOf([&] { status = pfaloc_call_F(&file, PfaDeleteFile); }), "");
  EXPECT_EQ(status, PFA_NO_METHOD);
  file.tag = 0;
  EXPECT_EQ(pfaloc_call_FI(&file, PfaChmod, 1), PFA_NO_METHOD);
  EXPECT_EQ(pfaloc_call_FI(nullptr, PfaChmod, 1), PFA_NO_METHOD);
}

TEST(FileLocations, StreamMethodsGoToTheSubstitute) {
  OtherFile file, second, third;
  pfa_stream streams[3];
  file.stream = &streams[0];
  second.stream = &streams[1];
  third.stream = &streams[2];
  streams[0].handle = &second;
  streams[1].handle = &third;
  int content = 0;
  streams[2].handle = &content;
  file.flags = second.flags = PFA_SUBSTITUTE;

  void* seen = nullptr;
  int32_t got = 0;
  EXPECT_EQ(pfaloc_call_FLPPI(&file, PfaReadFile, &seen, &got, 5), 0);
  EXPECT_EQ(seen, &content);
  EXPECT_EQ(got, 5);
  EXPECT_EQ(pfaloc_call_FI(&file, PfaChmod, 3), 3);

  second.stream = nullptr;
  EXPECT_EQ(reportsOf([&] { got = pfaloc_call_FLPPI(&file, PfaReadFile, &seen, &got, 5); }),
            "pfaStreamOf:  pfa_stream missing\n");
  EXPECT_EQ(got, PFA_NO_STREAM);
}

TEST(FileLocations, SomeCallsTakeTwoStreamsOrNone) {
  OtherFile from, to;
  pfa_stream a, b;
  int marks[2];
  a.handle = &marks[0];
  b.handle = &marks[1];
  from.stream = &a;
  int32_t end = 0;
  EXPECT_EQ(pfaloc_call_FLFLPP(&from, PfaCopyThruCookie, &to, "ab", &end), PFA_NO_STREAM);
  to.stream = &b;
  EXPECT_EQ(pfaloc_call_FLFLPP(&from, PfaCopyThruCookie, &to, "ab", &end), 0);
  EXPECT_EQ(a.handle, &marks[1]);
  EXPECT_EQ(end, 1);

  from.stream = nullptr;
  const auto ask = [&](void* leaves) {
    EXPECT_EQ(
        pfaloc_call_FLFIIIPPP(&from, PfaDirGetEntryInfo, &to, 1, 2, 3, leaves, nullptr, nullptr),
        0);
  };
  EXPECT_EQ(reportsOf([&] { ask(nullptr); }), "");
  EXPECT_EQ(reportsOf([&] { ask(marks); }),
            "pfaloc_call_FLFIIIPPP:  stream not provided by caller but modified by function\n");
}

TEST(FileLocations, RefusalsAreReportedAndLeaveTheRegistryClosed) {
  registerOther();
  const auto anyFunction = pfaFunctionOf<PfaChmod, change>();
  const struct {
    const char* name;
    int32_t (*work)(pfaFunction);
    int32_t answer;
    const char* report;
  } cases[] = {
      {"a row that isn't there", [](pfaFunction) { return pfa_loc_register_setup(18); }, 0,
       "pfa_loc_register_setup:  invalid type index 18\n"},
      {"twice", [](pfaFunction) { return pfa_loc_register_setup(kOther); }, 0,
       "pfa_loc_register_setup:  type PfaSandbox (16) already registered\n"},
      {"closed already", [](pfaFunction) { return pfa_loc_register_setup(0); }, 0,
       "pfa_loc_register_setup:  closing unopened registry\n"},
      {"to a type that nobody registered", [](pfaFunction) { return pfa_loc_register_append(3); },
       0, "pfa_loc_register_append:  type index 3 not registered\n"},
      {"a method of a closed row",
       [](pfaFunction f) { return pfa_loc_method_register(kOther, PfaChmod, 3, f), 0; }, 0,
       "pfa_loc_method_register:  registry open for type NoLocation, not type PfaSandbox\n"},
      {"inheriting into a closed row",
       [](pfaFunction) { return pfa_loc_type_inherit_methods(kOther, 1); }, 0,
       "pfa_loc_type_inherit_methods:  not currently registering PfaSandbox\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    int32_t answer = -1;
    EXPECT_EQ(reportsOf([&] { answer = c.work(anyFunction); }), c.report);
    EXPECT_EQ(answer, c.answer);
  }
}

TEST(FileLocations, AMethodIsRegisteredAsItIsDeclared) {
  OtherFile file;
  const auto refuse = pfaFunctionOf<PfaGetFileSize, size>();
  ASSERT_EQ(pfa_loc_register_append(kOther), 1);
  EXPECT_EQ(reportsOf([&] { pfa_loc_method_register(kOther, PfaChmod, 17, refuse); }),
            "pfa_loc_method_register:  PfaChmod should be PLM_CALL_FI, not PLM_CALL_FP\n");
  EXPECT_EQ(reportsOf([&] { pfa_loc_method_register(kOther, 102, 17, refuse); }),
            "pfa_loc_method_register:  invalid input\n");
  EXPECT_EQ(reportsOf([&] { pfa_loc_type_inherit_method(kOther, 3, PfaChmod); }),
            "pfa_loc_type_inherit_method:  can't inherit methods from as-yet-unregistered "
            "PfaWorkspace\n");
  pfa_loc_register_setup(0);
  EXPECT_EQ(pfaloc_call_FI(&file, PfaChmod, 9), 9);
}

TEST(FileLocations, ATypeMaySayWhatItSupports) {
  OtherFile file;
  EXPECT_EQ(pfaloc_supports_method(&file, PfaDeleteFile), 0);
  EXPECT_NE(pfaloc_supports_method(&file, PfaGetFileSize), 0);
  ASSERT_EQ(pfa_loc_register_append(kOther), 1);
  pfaRegister<PfaLocSupportsMethod, supports>(kOther);
  pfa_loc_register_setup(0);
  EXPECT_EQ(pfaloc_supports_method(&file, PfaGetFileSize), 0);
  EXPECT_EQ(pfaloc_supports_method(&file, PfaChmod), 1);
  ASSERT_EQ(pfa_loc_register_append(kOther), 1);
  pfa_loc_method_unregister(kOther, PfaLocSupportsMethod);
  pfa_loc_register_setup(0);
}

TEST(FileLocations, AWithdrawnTypeStillKnowsItsNames) {
  constexpr int32_t kType = 15;
  pfaloc_type_registered(kType) ? pfa_loc_register_append(kType) : pfa_loc_register_setup(kType);
  EXPECT_EQ(pfa_loc_type_inherit_methods(kType, PFA_STD_FILESYSTEM), 1);
  pfaRegister<PfaClaimLocation, claim>(kType);
  pfa_loc_register_setup(0);
  pfaScratch file;
  EXPECT_EQ(pfaloc_set_type(&file, kType), 0);
  EXPECT_EQ(pfaloc_call_F(&file, PfaPathIdx), 2);
  EXPECT_EQ(pfa_location_unregister(kType), 1);
  EXPECT_EQ(pfaloc_call_F(&file, PfaPathIdx), PFA_NO_METHOD);
  EXPECT_EQ(pfaloc_call_FII(&file, PfaAccess, 0, 0), 0);
  int16_t consumed = 0;
  EXPECT_EQ(pfaloc_call_FPPP(&file, PfaClaimLocation, u"gone:b", nullptr, &consumed), 0);
  EXPECT_EQ(consumed, 5);
  EXPECT_EQ(pfaloc_type_registered(kType), 1);
  EXPECT_EQ(pfaloc_set_type(&file, 3), PFA_E_INVALID_INPUT);
}

TEST(TestLocation, KeepsAListAndWorksOnTheDisk) {
  TestLocation location;
  const std::string name = "test:C:" + testing::TempDir() + "/record_registry_test.txt";
  pfaOwner file(pfa_alloc_parsed(name.c_str()));
  ASSERT_TRUE(file);
  ASSERT_EQ(file->location, TestLocation::kType);
  location.clear();
  EXPECT_EQ(pfaloc_call_FII(file.get(), PfaAccess, 0, 0), 0);
  EXPECT_EQ(location.log(), "PfaAccess");
  location.answer(PfaAccess, 1);
  EXPECT_EQ(pfaloc_call_FII(file.get(), PfaAccess, 0, 0), 1);
  location.take(PfaAccess);
  EXPECT_EQ(pfaloc_call_FII(file.get(), PfaAccess, 0, 0), PFA_NO_METHOD);
  EXPECT_EQ(location.count(PfaAccess), 2);
  pfaText text;
  ASSERT_EQ(pfa_get_full_wname(file.get(), text), 0);
  EXPECT_TRUE(std::u16string_view(text).starts_with(u"test:C:\\"));
}

}  // namespace
