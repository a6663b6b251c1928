#include "neutral/runtime/lazy_attributes.h"

#include "objects/test_types.h"
#include "toolkit/core/abort.h"

namespace {

std::vector<std::string> aborts;

TEST(LazyAttributes, HoldWhatIsStoredAndReportOtherIndices) {
  btk_set_abort_hook([](const char* message, const char*, int, const char* function) {
    aborts.push_back(std::string(function) + ": " + message);
    return 0;
  });
  int living = 0;
  LazyAttributes attributes(2), none(0);
  attributes.setAttribute(1, xnew<Node>(&living));
  EXPECT_EQ(living, 1);
  EXPECT_EQ(xrcrefcount(attributes.getAttribute(1)), 2);
  EXPECT_TRUE(attributes.getAttribute(0).isNull());
  EXPECT_TRUE(none.getAttribute(0).isNull());
  attributes.setAttribute(1, nullptr);
  EXPECT_EQ(living, 0);
  EXPECT_TRUE(aborts.empty());

  EXPECT_TRUE(attributes.getAttribute(2).isNull());
  EXPECT_TRUE(attributes.getAttribute(-1).isNull());
  none.setAttribute(0, xnew<Node>(&living));
  btk_set_abort_hook(nullptr);
  EXPECT_EQ(living, 0);
  const std::string get = "LazyAttributes::getAttribute: attribute index out of range";
  const std::string set = "LazyAttributes::setAttribute: attribute index out of range";
  EXPECT_EQ(aborts, (std::vector{get, get, set}));
}

TEST(LazyAttributes, AnIndexMapsNamesToTheirLastPlace) {
  const char* const names[] = {"Bom", "Features", "Bom"};
  const auto index = makeAttributeIndex(names);
  xint place = -1;
  EXPECT_EQ(index->count(), 2);
  EXPECT_TRUE(index->get("Bom", &place));
  EXPECT_EQ(place, 2);
  EXPECT_EQ(makeAttributeIndex({})->count(), 0);
}

}  // namespace
