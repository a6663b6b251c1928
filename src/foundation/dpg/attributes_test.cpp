#include "foundation/dpg/attributes.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/dpg/string_table.h"
#include "foundation/dpg/value.h"

namespace {

// Returns a text such as "name=a,b name=c" in the order of the list.
std::string text(const dpgAttrList& list) {
  std::string text;
  for (int32_t i = 0; i < list.count; i++) {
    if (i) text += ' ';
    text += list.entries[i]->key->name;
    for (int32_t v = 0; v < list.entries[i]->count; v++) {
      text += v ? ',' : '=';
      text += list.entries[i]->values[v];
    }
  }
  return text;
}

class dpgAttributes : public testing::Test {
 protected:
  void add(dpgAttrList* list, const char* name, std::initializer_list<const char*> values) {
    const dpgAttrKey* key = dpgAttrKeyFromName(name, true);
    dpgAttrListGetEntry(list, key, DPG_ATTR_CREATE);
    for (const char* value : values) dpgAttrListAddValue(list, key, dpgStringShare(value));
  }
  ~dpgAttributes() override {
    dpgAttrListFree(&a);
    dpgAttrListFree(&b);
  }
  dpgAttrList a = {};
  dpgAttrList b = {};
};

TEST_F(dpgAttributes, ListsAndEntriesGrow) {
  std::string expected = "many=0";
  const dpgAttrKey* many = dpgAttrKeyFromName("many", true);
  for (int i = 0; i < 100; i++) {
    const char* value = dpgStringShare(std::to_string(i).c_str());
    dpgAttrEntry* entry = dpgAttrListAddValue(&a, many, value);
    EXPECT_EQ(dpgAttrListAddValue(&a, many, value), entry) << "a value is kept once";
    EXPECT_EQ(a.entries[0], entry);
    if (i) expected += "," + std::to_string(i);
  }
  for (int i = 0; i < 40; i++) {
    add(&a, ("key" + std::to_string(i)).c_str(), {"x"});
    expected += " key" + std::to_string(i) + "=x";
  }
  EXPECT_EQ(text(a), expected);

  // The entry gets shorter, then longer again.
  dpgAttrListSetValue(&a, many, dpgStringShare("one"));
  for (int i = 0; i < 40; i++) {
    dpgAttrListAddValue(&a, many, dpgStringShare(std::to_string(i).c_str()));
  }
  EXPECT_EQ(a.entries[0]->count, 41);
}

TEST_F(dpgAttributes, LongListsKeepOrderAndEntriesWhenOneGoes) {
  std::string expected;
  for (int i = 0; i < 500; i++) {
    const std::string name = "k" + std::to_string(i);
    add(&a, name.c_str(), {"v"});
    if (i != 250) expected += (i ? " " : "") + name + "=v";
  }
  const dpgAttrKey* gone = dpgAttrKeyFromName("k250", true);
  dpgAttrListRemove(&a, gone);
  EXPECT_EQ(text(a), expected);
  EXPECT_EQ(dpgAttrListGetEntry(&a, gone, DPG_ATTR_FIND), nullptr);
  for (int32_t i = 0; i < a.count; i++) {
    EXPECT_EQ(dpgAttrListGetEntry(&a, a.entries[i]->key, DPG_ATTR_FIND), a.entries[i]);
  }
  dpgAttrListCopy(&b, &a);
  EXPECT_EQ(dpgAttrListCompare(&a, &b), 0);
}

TEST_F(dpgAttributes, CopyMergeAndCompare) {
  add(&a, "p", {"1", "2"});
  add(&a, "q", {"3"});
  a.entries[0]->flags = 5;

  dpgAttrListCopy(&b, &a);
  EXPECT_EQ(text(b), "q=3 p=1,2");
  EXPECT_EQ(b.entries[1]->flags, 5u);
  EXPECT_EQ(dpgAttrListCompare(&a, &b), 0) << "the order doesn't matter";

  const dpgAttrKey* q = dpgAttrKeyFromName("q", true);
  dpgAttrListSetValue(&b, q, dpgStringShare("4"));
  EXPECT_EQ(dpgAttrListCompare(&a, &b), 1);
  dpgAttrListRemove(&b, dpgAttrKeyFromName("p", true));
  EXPECT_EQ(text(b), "q=4");
  add(&b, "p", {});

  dpgAttrListMerge(&b, &a);
  EXPECT_EQ(text(b), "q=4 p=1,2") << "values are copied to an attribute without any";
  EXPECT_EQ(b.entries[1]->flags, 5u);
  dpgAttrListMergeValues(&b, &a);
  EXPECT_EQ(text(b), "q=4,3 p=1,2");

  dpgAttrListFree(&a);
  EXPECT_EQ(dpgAttrListCompare(&a, nullptr), 0);
  EXPECT_EQ(dpgAttrListCompare(nullptr, &b), 1);
}

TEST_F(dpgAttributes, ResetAndFlags) {
  const dpgAttrKey* key = dpgAttrKeyFromName("r", true);
  EXPECT_EQ(dpgAttrListGetEntry(&a, key, DPG_ATTR_FIND), nullptr);
  EXPECT_FALSE(dpgAttrListIsFlagged(&a, key));
  dpgAttrListAddValueFlagged(&a, key, dpgStringShare("v"));
  EXPECT_TRUE(dpgAttrListIsFlagged(&a, key));
  EXPECT_EQ(dpgAttrListGetEntry(&a, key, DPG_ATTR_CREATE)->count, 1);
  EXPECT_EQ(dpgAttrListGetEntry(&a, key, DPG_ATTR_RESET)->count, 0);
  EXPECT_FALSE(dpgAttrListIsFlagged(&a, key));
}

TEST_F(dpgAttributes, AnnotationLinks) {
  EXPECT_EQ(dpgAttrListSetAnnotationParent(&a, "note1"), dpgStringShare("note1"));
  EXPECT_EQ(dpgAttrListSetAnnotationParent(&a, "note2"), nullptr);
  EXPECT_STREQ(dpgAttrListGetAnnotationParent(&a), "note1");

  dpgAttrListAddAnnotationChild(&b, "c1");
  dpgAttrListSetAnnotationRelationship(&b, "Other");
  dpgAttrListAddAnnotationChild(&b, "c2");
  dpgAttrListSetAnnotationZoom(&b);
  EXPECT_EQ(text(b),
            "!ksAnnotationRelationship=Other !ksAnnotationChild=c1,c2 !ksAnnotationZoom=Yes");
  dpgAttrListRemoveAnnotationChild(&b, "c1");
  dpgAttrListRemoveAnnotationRelationship(&b);
  EXPECT_FALSE(dpgAttrListHasAnnotationRelationship(&b));
  dpgAttrListAddAnnotationChild(&b, "c3");
  EXPECT_STREQ(dpgAttrListGetAnnotationRelationship(&b), "Postional");
  EXPECT_EQ(dpgAttrListGetAnnotationChild(&b)->count, 2);
}

TEST(dpgValue, ListCopyKeepsTypesAndLaterValues) {
  dpgValueNode* source = nullptr;
  dpgValueListSet(&source, "mass", dpgValueCreateDouble(0.25));
  dpgValueListSet(&source, "name", dpgValueCreateString("bolt"));
  dpgValueListSet(&source, "mass", dpgValueCreateDouble(0.5));
  dpgValueListSet(&source, "none", nullptr);

  dpgValueNode* copy = nullptr;
  dpgValueListSet(&copy, "old", dpgValueCreateInteger(1));
  dpgValueListCopy(&copy, source);
  dpgValueListFree(source);
  ASSERT_STREQ(copy->name, "mass");
  EXPECT_EQ(copy->value->type, DPG_VALUE_DOUBLE);
  EXPECT_EQ(copy->value->float64, 0.5);
  EXPECT_EQ(copy->next->value->string, dpgStringShare("bolt", false));
  EXPECT_EQ(copy->next->next->value, nullptr);
  EXPECT_EQ(copy->next->next->next, nullptr);
  dpgValueListFree(copy);
}

}  // namespace
