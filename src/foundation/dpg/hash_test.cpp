/*
 * Checks the text hash against fixed values, then the order within a bucket, on which lookup,
 * removal and iteration depend. Small tables make keys collide, so that chains of several nodes
 * are covered.
 */
#include "foundation/dpg/hash.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

void* value(uint64_t number) { return reinterpret_cast<void*>(number); }

// Puts all keys in one chain and leaves the buckets before and after it empty, which iteration has
// to skip.
uint32_t allInOne(const void*, uint32_t) { return 1; }

// The order of buckets appears in output files, so the hash function must not change.
TEST(dpgHash, StringHashIsTheElfHashOverSignedCharacters) {
  const struct {
    const char* name;
    const char* text;
    // In the last case \xff counts as -1, so the sum is 0xffffffff, then 0xfffff0f1. Folding down
    // the high four bits gives 0x0ffff001.
    uint32_t hash;
  } cases[] = {
      {"empty", "", 0},
      {"short", "ab", 0x61 * 16 + 0x62},
      {"high bits fold back", "abcdefgh", 0x089abaa8},
      {"signed characters", "\xff\x01", 0x0ffff001},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The hash stays below 2^28, so this bucket count leaves it whole.
    EXPECT_EQ(dpgHashString(c.text, 0xffffffff), c.hash);
    EXPECT_EQ(dpgHashString(c.text, 49157), c.hash % 49157);
  }
}

TEST(dpgHash, NewestOfEqualKeysWinsAndRemovalMayNameTheValue) {
  dpgHash* table = dpgHashCreate(5, dpgHashString, dpgHashCompareString);
  const std::string key = "k";
  dpgHashAdd(table, "k", value(1));
  dpgHashAdd(table, "k", value(2));
  // Equal text at another address, which shows below whose key the removal hands out.
  dpgHashAdd(table, key.c_str(), value(3));
  EXPECT_EQ(dpgHashFind(table, "k"), value(3));

  EXPECT_EQ(dpgHashRemove(table, "k", value(9), nullptr), nullptr);
  // Takes the middle node out of the chain 3, 2, 1.
  EXPECT_EQ(dpgHashRemove(table, "k", value(2), nullptr), value(2));
  const void* removedKey = nullptr;
  EXPECT_EQ(dpgHashRemove(table, "k", nullptr, &removedKey), value(3));
  EXPECT_EQ(removedKey, key.c_str());
  EXPECT_EQ(dpgHashFind(table, "k"), value(1));
  EXPECT_EQ(dpgHashFindEntry(table, "absent"), nullptr);
  dpgHashFree(table);
}

TEST(dpgHash, IterationGoesByBucketAndRemovesOnTheWay) {
  for (dpgHashFunction hash : {dpgHashInt, allInOne}) {
    dpgHash* table = dpgHashCreate(4, hash, dpgHashCompareInt);
    for (uint64_t i = 1; i <= 10; i++) dpgHashAdd(table, dpgHashIntKey(i), value(i));

    // Remove all numbers that aren't multiples of three.
    dpgHashIter iter;
    const void* key = nullptr;
    for (void* value = dpgHashIterFirst(&iter, table, &key); value;) {
      EXPECT_EQ(key, value);
      bool keep = reinterpret_cast<uint64_t>(value) % 3 == 0;
      // Removal already moves on to the next pair, so calling dpgHashIterNext as well would skip
      // one.
      value = keep ? dpgHashIterNext(&iter, &key) : dpgHashIterRemove(&iter, &key);
    }
    std::vector<uint64_t> left;
    for (void* value = dpgHashIterFirst(&iter, table, nullptr); value;
         value = dpgHashIterNext(&iter, nullptr)) {
      left.push_back(reinterpret_cast<uint64_t>(value));
    }
    // With a single bucket the order is the same, because the newest pair comes first.
    EXPECT_EQ(left, (std::vector<uint64_t>{9, 6, 3}));  // 9 % 4 is 1, 6 % 4 is 2
    EXPECT_EQ(dpgHashIterNext(&iter, nullptr), nullptr);
    dpgHashFree(table);
  }
}

}  // namespace
