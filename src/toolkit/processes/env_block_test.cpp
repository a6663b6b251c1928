/*
 * Tests environment blocks through their public functions. A long random run compares blocks with
 * a std::map, and the other tests check spelling, copies of the process's environment, path lists
 * and stored edits, partly with tables of cases. The blocks are held mostly by a small struct
 * whose destructor frees whichever block its pointer holds at the end, since a change replaces the
 * block.
 */
#include "toolkit/processes/env_block.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <string>

namespace {

// A narrow environment block that is freed at the end of the test.
struct Block {
  // A test that assigns another block here has to free this one first. The struct must not be
  // copied, because both destructors would free the same block.
  btkEnvBlock block = btk_envblk_empty();
  ~Block() { btk_envblk_free(block); }
  std::string get(const char* name) const {
    const char* value = btk_envblk_get(name, block);
    // The substitute text keeps a missing variable apart from one with an empty value.
    return value ? value : "(none)";
  }
};

}  // namespace

TEST(EnvBlock, FollowsAMap) {
  Block wide;  // gets the same changes in its wide form, and is then converted
  btkEnvBlockW other = btk_envblk_empty_w();
  Block own;
  std::map<std::string, std::string> model;
  std::mt19937 random(7);
  for (int i = 0; i < 3000; i++) {
    // With 40 names in 3000 steps, the same names are set, replaced and removed many times. Some
    // begin with others, such as V_1 and V_10, so the end of a name matters for the order.
    const std::string name = "V_" + std::to_string(random() % 40);
    // Lengths from 0 to 19 lead to empty values, and to new values that are shorter as well as
    // longer than the old ones, which set handles differently.
    const std::string value(random() % 20, static_cast<char>('a' + random() % 26));
    const std::u16string wideName(name.begin(), name.end()), wideValue(value.begin(), value.end());
    // About a third of the steps remove a variable, often one that isn't set; that must succeed,
    // too.
    if (random() % 3 == 0) {
      model.erase(name);
      ASSERT_TRUE(btk_envblk_unset(name.c_str(), &own.block));
      ASSERT_TRUE(btk_envblk_unset_w(wideName.c_str(), &other));
    } else {
      model[name] = value;
      ASSERT_EQ(btk_envblk_set(name.c_str(), value.c_str(), &own.block), own.block);
      ASSERT_TRUE(btk_envblk_set_w(wideName.c_str(), wideValue.c_str(), &other));
    }
    // Setting an existing name must not add a second entry.
    ASSERT_EQ(btk_envblk_count(own.block), model.size());
  }
  btk_envblk_free(wide.block);
  wide.block = btk_envblk_from_wide(other);
  btk_envblk_free(other);
  for (int i = 0; i < 40; i++) {
    // The names were set with a capital V, so these lookups also show that case doesn't matter.
    const std::string name = "v_" + std::to_string(i);
    const auto found = model.find("V_" + std::to_string(i));
    const std::string expected = found == model.end() ? "(none)" : found->second;
    EXPECT_EQ(own.get(name.c_str()), expected);
    EXPECT_EQ(wide.get(name.c_str()), expected);
  }
  size_t length = 0;  // the array and the block have the same texts
  for (const char* text = btk_envblk_text(own.block); *text; text += strlen(text) + 1) length++;
  EXPECT_EQ(length, model.size());
}

TEST(EnvBlock, NamesAndTheirSpelling) {
  Block own;
  btk_envblk_set("Path", "12345", &own.block);
  // As long as the old text, so the old spelling of the name stays.
  btk_envblk_set("PATH", "54321", &own.block);
  EXPECT_STREQ(own.block[0], "Path=54321");
  // Two characters longer than the old text, so the new spelling is used.
  btk_envblk_set("path", "1234567", &own.block);
  EXPECT_STREQ(own.block[0], "path=1234567");

  // The names are equal for the sort, so both entries are kept and only the exact spelling tells
  // them apart.
  const char16_t* const texts[] = {u"http_proxy=small", u"HTTP_PROXY=large", nullptr};
  Block two;
  btk_envblk_free(two.block);
  two.block = btk_envblk_from_wide(texts);
  EXPECT_EQ(two.get("http_proxy"), "small");
  EXPECT_EQ(two.get("HTTP_PROXY"), "large");
  // Removes only the entry with this spelling; the other must survive.
  btk_envblk_unset("HTTP_PROXY", &two.block);
  EXPECT_EQ(two.get("http_proxy"), "small");

  // The calls below fail and must leave even the address of the block unchanged.
  const btkEnvBlock before = own.block;
  EXPECT_EQ(btk_envblk_set("", "x", &own.block), nullptr);
  EXPECT_EQ(btk_envblk_set("a=b", "x", &own.block), nullptr);
  EXPECT_EQ(btk_envblk_set("a", nullptr, &own.block), nullptr);
  EXPECT_FALSE(btk_envblk_unset("", &own.block));
  EXPECT_EQ(own.block, before);
}

TEST(EnvBlock, CopiesTheProcess) {
  const btkEnvBlock all = btk_envblk_create(nullptr);
  // EXPECT_STREQ also accepts two null pointers, so this holds where HOME isn't set.
  EXPECT_STREQ(btk_envblk_get("HOME", all), getenv("HOME"));
  Block own;
  EXPECT_TRUE(btk_envblk_copy_var("HOME", &own.block, all));
  EXPECT_TRUE(btk_envblk_copy_var("NO_SUCH_VARIABLE", &own.block, nullptr));
  EXPECT_EQ(btk_envblk_count(own.block), getenv("HOME") ? 1u : 0u);
  const btkEnvBlock copy = btk_envblk_create(all);
  EXPECT_EQ(btk_envblk_count(copy), btk_envblk_count(all));
  btk_envblk_free(all);
  btk_envblk_free(copy);
}

TEST(EnvBlock, ListsOfPaths) {
  const struct {
    const char* list;
    const char* path;
    const char* without;
  } cases[] = {
      {"a;b;c", "b", "a;c"},
      {"b;a", "b", "a"},
      {"a;b", "b", "a;"},
      {"b", "b", ""},
      {"b;b", "b", ""},
      {"a;;c", "", "a;c"},
      {"a;;c", "x", "a;;c"},
      {"a;B", "b", "a;B"},
      {"a;\\\\.\\b", "file:/x", "a;\\\\.\\b"},
      {"C:\\a\\;c", "C:/x/../a", "c"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.list);
    Block own;
    btk_envblk_set("L", c.list, &own.block);
    // In the table, `without` equals `list` exactly where the path isn't in the list, so no
    // separate column for the expected status is needed.
    EXPECT_EQ(btk_envblk_list_contains("L", c.path, own.block),
              std::string(c.list) == c.without ? BTK_E_NOT_FOUND : BTK_E_OK);
    EXPECT_EQ(btk_envblk_list_remove("L", c.path, &own.block), BTK_E_OK);
    EXPECT_EQ(own.get("L"), c.without);
  }
  Block own;
  // L doesn't exist yet, so the path becomes the whole value, without a separator. It is stored
  // with a backslash.
  EXPECT_EQ(btk_envblk_list_append("L", "C:/b", &own.block), BTK_E_OK);
  EXPECT_EQ(btk_envblk_list_append("L", "c", &own.block), BTK_E_OK);
  EXPECT_EQ(btk_envblk_list_prepend("L", "a", &own.block), BTK_E_OK);
  EXPECT_EQ(own.get("L"), "a;C:\\b;c");
  EXPECT_EQ(btk_envblk_list_append("L", nullptr, &own.block), BTK_E_INVALID_ARG);
  EXPECT_EQ(btk_envblk_list_append("L", "file:/x", &own.block), BTK_E_INVALID_ARG);
  EXPECT_EQ(own.get("L"), "a;C:\\b;c") << "an empty element would be the current folder";
}

TEST(EnvBlock, EditsAsData) {
  // The record takes pointers to characters that aren't const, so these are arrays.
  // BTK_ENV_OWNS_TEXTS isn't set, and the record is never released.
  char16_t name[] = u"V", value[] = u"a";
  const struct {
    const char* what;
    uint32_t operation, flags;
    const char* given;  // argument that replaces the record's value
    btkStatus status;
    const char* result;  // the value of V, which was "a;b"
  } cases[] = {
      {"set", BTK_ENV_SET, 0, "x", BTK_E_OK, "x"},
      {"only a new one", BTK_ENV_SET, BTK_ENV_IF_NOT_SET, "x", BTK_E_OK, "a;b"},
      {"never", BTK_ENV_SET, BTK_ENV_IF_NOT_SET | BTK_ENV_IF_SET, "x", BTK_E_INVALID_ARG, "a;b"},
      {"take away", BTK_ENV_UNSET, BTK_ENV_IF_SET, nullptr, BTK_E_OK, "(none)"},
      {"behind", BTK_ENV_APPEND, 0, nullptr, BTK_E_OK, "a;b;a"},
      {"in front, once", BTK_ENV_PREPEND, BTK_ENV_ONCE, nullptr, BTK_E_OK, "a;b"},
      {"in front", BTK_ENV_PREPEND, BTK_ENV_ONCE, "c", BTK_E_OK, "c;a;b"},
      {"remove", BTK_ENV_REMOVE, 0, nullptr, BTK_E_OK, "b"},
      {"copy what isn't there", BTK_ENV_COPY, 0, nullptr, BTK_E_OK, "a;b"},
      {"unknown", 7, 0, nullptr, BTK_E_OK, "a;b"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Block own;
    btk_envblk_set("V", "a;b", &own.block);
    // If `given` is null, the record's value "a" counts: appending it gives "a;b;a", and removing
    // it leaves "b". The copy case expects that the process has no variable V.
    const btkEnvEdit edit = {c.operation, c.flags, name, value};
    EXPECT_EQ(btk_envblk_edit_apply(&edit, &own.block, c.given), c.status);
    EXPECT_EQ(own.get("V"), c.result);
  }
}
