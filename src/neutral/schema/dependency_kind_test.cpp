/*
 * Checks which kinds the type and flags of a dependency stand for, and what a new dependency makes
 * of its constructor arguments. The kinds are tested with one table, applied both to a dependency
 * with flags and to one of the first version.
 */
#include "neutral/schema/dependency_kind.h"

#include <gtest/gtest.h>

#include "neutral/schema/dependencies.h"
#include "neutral/schema/j01.h"
#include "neutral/schema/models.h"
#include "neutral/schema/parameters.h"

namespace {

// The order here is the order of the letters in the expected strings, so a new kind changes them
// according to its place.
constexpr struct {
  char letter;
  xbool (*is)(const ndDependencyCode&);
} kKinds[] = {
    {'R', ndIsRequiredDependency},
    {'D', ndIsDummyDependency},
    {'d', ndIsInstDummyDependency},
    {'M', ndIsMemberDependency},
    {'B', ndIsBOMMemberDependency},
    {'S', ndIsSuppressed},
    {'U', ndIsUnplaced},
    {'G', ndIsGeneric},
    {'I', ndIsInterchange},
};

std::string kinds(const ndDependencyCode& code) {
  std::string letters;
  for (const auto& kind : kKinds) {
    // For 0x8002, the bit 0x2 gives R, both bits give M and B, and 0x8000 gives S: "RMBS".
    if (kind.is(code)) letters += kind.letter;
  }
  return letters;
}

TEST(ndDependencyCode, TypeAndFlagsDecide) {
  const struct {
    xint type, flags;
    const char *expected, *firstVersion;
  } cases[] = {
      {0, 0, "", ""},
      {0, 4, "S", ""},
      {0, 8, "U", ""},
      {xintNil, 0, "", ""},
      {-1, 0, "D", "D"},
      {-2, 0, "d", "d"},
      {-3, 0, "RMB", "RMB"},
      {-4, 0, "R", "R"},
      {-9, 0, "RMB", ""},
      {-13, 0, "RM", ""},
      {-14, 0, "M", ""},
      {0x2, 0, "RMB", "RMB"},
      {0x20, 0, "RG", "RG"},
      {0x8000, 0, "MBS", "MBS"},
      {0x8002, 0, "RMBS", "RMBS"},
      {0x28000, 0, "MBSU", "MBSU"},  // not required, though 0x20000 alone is
      {0x20000, 0, "RMBU", "RMBU"},
      {0x800000, 0, "R", "R"},
      {0x808000, 0, "MBS", "MBS"},
      {0x200000, 0, "RI", "RI"},
  };
  const auto dependency = xnew<ND_Dependency_P50_i>();
  const auto first = xnew<ND_Dependency_J01_i>();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    dependency->setDepType(c.type);
    // All rows share the two objects, so the flags are set even when they are 0. Otherwise the 8
    // of the third row would add a U to the rows after it.
    dependency->setFlags(c.flags);
    first->setDepType(c.type);
    EXPECT_EQ(kinds(*dependency), c.expected);
    // Without flags, the conversion sets isJ01: -9, -13 and -14 then have no meaning, and a row's
    // flags don't count.
    EXPECT_EQ(kinds(*first), c.firstVersion);
    EXPECT_EQ(dependency->getIsMemberDependency(),
              std::string(c.expected).find('M') != std::string::npos);
  }
}

TEST(Dependency, IsMadeFromItsValues) {
  const auto target = xnew<ND_ModelDescriptor_J03_i>("BOLT", nullptr, "PRT", nullptr, 0);
  const auto first = xnew<ND_Dependency_J03_i>(target, "a", "b", 0x28000, "why", 1, 2, nullptr,
                                               nullptr, xnew<ND_ParamSet_J03_i>());
  // The given flag 1 is kept: 1 | 4 (from 0x8000) | 8 (from 0x20000) = 13.
  EXPECT_EQ(first->getFlags(), 13) << "suppressed and unplaced, as the type says";
  EXPECT_EQ(first->getReason(), "why");
  EXPECT_FALSE(first->getParameters().isNull());

  const xrchandle<ND_ParamSet_K01> set = xnew<ND_ParamSet_K01_i>();
  const auto later = xnew<ND_Dependency_L03_i>(target, "a", "b", 0x20000, "why", 0, 2, nullptr,
                                               nullptr, set, nullptr);
  EXPECT_EQ(later->getFlags(), 8);
  // The set has the K01 form, so only getParameters_K01 can return it.
  EXPECT_TRUE(later->getParameters().isNull());
  EXPECT_EQ(later->getParameters_K01(), set);

  const auto oldest =
      xnew<ND_Dependency_J01_i>(nullptr, -3, "why", 2, 7, "bolt", "a", "b", nullptr);
  EXPECT_EQ(oldest->getComponentId(), 7);
  EXPECT_EQ(oldest->getToLibraryNameAsStored(), "b");
  // Type -3 means a component in the first version, too, unlike -9 and -13. It is compared as a
  // whole, since bits count only in types above 0.
  EXPECT_TRUE(oldest->getIsMemberDependency());
}

}  // namespace
