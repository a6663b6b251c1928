/*
 * Checks that raw attributes are held, converted once and released, and that names lead to their
 * last index. The raw class counts its conversions, and nodes count the living objects, so
 * repeated work and leaks both show up as wrong numbers.
 */
#include "neutral/runtime/lazy_attributes.h"

#include "objects/test_types.h"
#include "toolkit/core/abort.h"

namespace {

// Makes what it is given, and counts how often.
class Raw : public LazyAttribute {
 public:
  explicit Raw(xrchandle<xobject> object) : object(object) {}
  xobject* makeObject() override {
    asked++;
    // The member handle keeps its own reference, and the caller adds another.
    return object;
  }

  xrchandle<xobject> object;
  int asked = 0;
};

std::vector<std::string> aborts;

TEST(LazyAttributes, HoldWhatIsStoredAndReportOtherIndices) {
  btk_set_abort_hook([](const char* message, const char*, int, const char* function) {
    aborts.push_back(std::string(function) + ": " + message);
    return 0;
  });
  int living = 0;
  LazyAttributes attributes(2), none(0);
  attributes.setAttribute(1, xnew<Raw>(xnew<Node>(&living)));
  EXPECT_EQ(living, 1);
  // One reference is held by the list and one by the returned handle.
  EXPECT_EQ(xrcrefcount(attributes.getAttribute(1)), 2);
  EXPECT_TRUE(attributes.getAttribute(0).isNull());
  EXPECT_TRUE(none.getAttribute(0).isNull());
  attributes.setAttribute(1, nullptr);
  EXPECT_EQ(living, 0);
  EXPECT_TRUE(aborts.empty());

  EXPECT_TRUE(attributes.getAttribute(2).isNull());
  EXPECT_TRUE(attributes.getAttribute(-1).isNull());
  // The refused attribute dies with the argument, so the count of living nodes is back at zero
  // below.
  none.setAttribute(0, xnew<Raw>(xnew<Node>(&living)));
  btk_set_abort_hook(nullptr);
  EXPECT_EQ(living, 0);
  const std::string get = "LazyAttributes::getAttribute: attribute index out of range";
  const std::string set = "LazyAttributes::setAttribute: attribute index out of range";
  EXPECT_EQ(aborts, (std::vector{get, get, set}));
}

TEST(LazyAttributes, AreConvertedOnce) {
  const auto leaf = xnew<Leaf>();
  const auto raw = xnew<Raw>(leaf);
  LazyAttributes attributes(1);
  xrchandle<Leaf> field;
  attributes.setAttribute(0, raw);
  for (int i = 0; i < 2; i++) {
    attributes.convert(0, field);
    EXPECT_EQ(field, leaf);
    // The second round finds no raw form and leaves the field alone.
    EXPECT_EQ(raw->asked, 1);
  }
  EXPECT_TRUE(attributes.getAttribute(0).isNull());

  // An object of another class waits on, and the field keeps what it has.
  attributes.setAttribute(0, xnew<Raw>(xnew<Node>()));
  // The exception comes before the raw form is deleted, so a later read can try again.
  EXPECT_TRUE(xtryNarrow<cipXTypeMismatch>(thrownBy([&] { attributes.convert(0, field); })));
  EXPECT_EQ(field, leaf);
  EXPECT_FALSE(attributes.getAttribute(0).isNull());

  attributes.setAttribute(0, xnew<Raw>(nullptr));
  // An attribute that makes no object still counts as converted, and its null replaces the leaf.
  attributes.convert(0, field);
  EXPECT_TRUE(field.isNull());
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
