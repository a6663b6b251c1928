// For tests: a location type that records which of its methods are called.
//
// Its names are "test:" followed by a name on the local disk, and its files are those of the local
// disk:
//
//   TestLocation location;
//   pfaOwner file(pfa_alloc_parsed("test:C:\\tmp\\a.txt"));
//   location.answer(PfaCloseFile, PFA_E_ERROR);  // fails instead of closing the file
//   ...
//   EXPECT_EQ(location.log(), "PfaFopen PfaWriteFile PfaCloseFile");
//   EXPECT_EQ(location.count(PfaPathIdx), 1);
#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "toolkit/files/location_call.h"
#include "toolkit/files/pfa.h"

class TestLocation {
 public:
  static constexpr int32_t kType = 14;

  TestLocation() {
    static const bool isRegistered = (registerAll(std::make_index_sequence<PFA_METHODS>()), true);
    static_cast<void>(isRegistered);
    clear();
    answers_.clear();
  }
  TestLocation(const TestLocation&) = delete;
  ~TestLocation() {
    while (!taken_.empty()) giveBack(taken_.begin()->first);
  }

  void clear() { calls_.clear(); }
  int count(pfaMethod method) const {
    return static_cast<int>(std::count(calls_.begin(), calls_.end(), method));
  }

  // Returns the names of the operations on test files that were called so far, in order, such as
  // "PfaFopen PfaCloseFile". Operations that only ask about names are left out.
  std::string log() const {
    std::string text;
    for (const int32_t method : calls_) {
      if (method <= PfaGetNeutralLocation || method == PfaCaseSensitiveLoc) continue;
      if (method == PfaFree) continue;
      if (!text.empty()) text += ' ';
      text += kPfaMethods[method].name;
    }
    return text;
  }

  void answer(pfaMethod method, int32_t status) { answers_[method] = status; }
  void work(pfaMethod method) { answers_.erase(method); }

  // Makes test files, whose names begin with "test:", behave as if they didn't support the
  // operation `method`, until this object is destroyed.
  void take(pfaMethod method) {
    pfaFunction function = nullptr;
    if (!pfaloc_get_func_low(kType, method, kPfaMethods[method].call, &function)) return;
    taken_[method] = function;
    pfa_loc_register_append(kType);
    pfa_loc_method_unregister(kType, method);
    pfa_loc_register_setup(0);
  }

 private:
  static constexpr std::u16string_view kPrefix = u"test:";
  static inline std::vector<int32_t> calls_;
  static inline std::map<int32_t, int32_t> answers_;
  std::map<int32_t, pfaFunction> taken_;

  void giveBack(int32_t method) {
    pfa_loc_register_append(kType);
    pfa_loc_method_register(kType, method, kPfaMethods[method].call, taken_[method]);
    pfa_loc_register_setup(0);
    taken_.erase(method);
  }

  // While an object of this class exists, the test files that were added to it count as files of
  // the local disk, so that the functions of the local disk can work on them.
  class Lent {
   public:
    Lent() = default;
    Lent(const Lent&) = delete;
    ~Lent() {
      for (pfa* file : files_) file->location = kType;
    }
    void add(void* argument) {
      auto* const file = static_cast<pfa*>(argument);
      if (!file || file->location != kType) return;
      file->location = PFA_STD_FILESYSTEM;
      files_.push_back(file);
    }

   private:
    std::vector<pfa*> files_;
  };

  template <char letter>
  using Argument = std::conditional_t<letter == 'I' || letter == 'S', int64_t, void*>;

  template <int32_t method, class Indices>
  struct Method;

  template <int32_t method, size_t... i>
  struct Method<method, std::index_sequence<i...>> {
    static constexpr std::string_view kLetters = pfaCallLetters(kPfaMethods[method].call);

    static int32_t run(Argument<kLetters[i]>... arguments) {
      calls_.push_back(method);
      if (const auto known = answers_.find(method); known != answers_.end()) return known->second;
      Lent lent;
      const auto lend = [&lent]<char letter>(auto argument) {
        if constexpr (letter == 'F') lent.add(argument);
      };
      (lend.template operator()<kLetters[i]>(arguments), ...);
      pfaFunction function = nullptr;
      if (!pfaloc_get_func_low(PFA_STD_FILESYSTEM, method, kPfaMethods[method].call, &function)) {
        return PFA_NO_METHOD;
      }
      return reinterpret_cast<int32_t (*)(Argument<kLetters[i]>...)>(function)(arguments...);
    }
  };

  static int32_t claim(pfa* file, const char16_t* name, const char16_t*, int16_t* consumed) {
    calls_.push_back(PfaClaimLocation);
    if (!std::u16string_view(name).starts_with(kPrefix)) return PFA_E_INVALID_INPUT;
    const char16_t* const rest = name + kPrefix.size();
    const size_t colon = std::u16string_view(rest).find(u':');
    Lent lent;
    lent.add(file);
    const int32_t status =
        pfaloc_call_FPPP(file, PfaClaimLocation, rest,
                         colon == std::u16string_view::npos ? nullptr : rest + colon, consumed);
    if (status == 0 && consumed) *consumed += static_cast<int16_t>(kPrefix.size());
    return status;
  }

  template <pfaMethod method>
  static int32_t text(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
    calls_.push_back(method);
    if (*fill + kPrefix.size() >= room) return PFA_E_ERROR;
    kPrefix.copy(buffer + *fill, kPrefix.size());
    *fill += static_cast<int16_t>(kPrefix.size());
    buffer[*fill] = 0;
    Lent lent;
    lent.add(file);
    return pfaloc_call_FPPS(file, method, buffer, fill, room);
  }

  template <int32_t method>
  static void registerOne() {
    constexpr int32_t call = kPfaMethods[method].call;
    if (!pfaloc_get_func_low(PFA_STD_FILESYSTEM, method, call, nullptr)) return;
    using Indices = std::make_index_sequence<pfaCallLetters(call).size()>;
    pfa_loc_method_register(kType, method, call,
                            reinterpret_cast<pfaFunction>(&Method<method, Indices>::run));
  }

  template <size_t... methods>
  static void registerAll(std::index_sequence<methods...>) {
    pfa_loc_register_setup(kType);
    (registerOne<methods>(), ...);
    pfaRegister<PfaClaimLocation, claim>(kType);
    pfaRegister<PfaGetLocationString, text<PfaGetLocationString>>(kType);
    pfaRegister<PfaGetNeutralLocation, text<PfaGetNeutralLocation>>(kType);
    pfa_loc_register_setup(0);
  }
};
