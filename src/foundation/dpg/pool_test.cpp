/*
 * Tests the pools together with the shared strings and attribute keys that dpgPurge frees with
 * them. The first tests fill blocks or share texts and check that neither contents nor addresses
 * change. The purge tests run a small job that leaves pool blocks behind on purpose, then check
 * that the next job finds nothing of it. Strings, keys and counts belong to the whole process, so
 * tests can see what earlier ones left.
 */
#include "foundation/dpg/pool.h"

#include <gtest/gtest.h>

#include <cstring>
#include <set>
#include <string>
#include <vector>

#include "foundation/dpg/attributes.h"
#include "foundation/dpg/hash.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/value.h"

namespace {

TEST(dpgPool, BlocksOfOneClassNeverOverlap) {
  // Class 32 is the last one cut from chunks; 33 and 100 words are allocated one by one and share
  // a single live count.
  for (uint32_t words : {1u, 3u, 32u, 33u, 100u}) {
    SCOPED_TRACE(words);
    const size_t size = words * 8;
    const uint32_t before = dpgPoolLiveCount(words);
    std::vector<unsigned char*> blocks;
    // 3000 blocks pass each limit in chunkBlocks (256, 512 and 1024), so chunks of different
    // lengths take part.
    for (int i = 0; i < 3000; i++) {
      blocks.push_back(static_cast<unsigned char*>(dpgPoolAlloc(words, false)));
      memset(blocks.back(), i % 251, size);
      if (i % 3 == 2) {  // free some blocks, which are then used again
        dpgPoolFree(blocks[i / 2], words);
        // A small block just freed is the first in its list, so it comes straight back with old
        // bytes that `zero` must clear. With i = 8, block 4 is replaced and filled with 4 again,
        // as the final check expects.
        blocks[i / 2] = static_cast<unsigned char*>(dpgPoolAlloc(words, true));
        EXPECT_EQ(std::string(size, '\0'), std::string(blocks[i / 2], blocks[i / 2] + size));
        memset(blocks[i / 2], (i / 2) % 251, size);
      }
    }
    EXPECT_EQ(dpgPoolLiveCount(words), before + blocks.size());
    for (size_t i = 0; i < blocks.size(); i++) {
      ASSERT_EQ(std::string(size, static_cast<char>(i % 251)),
                std::string(blocks[i], blocks[i] + size));
    }
    for (unsigned char* block : blocks) dpgPoolFree(block, words);
    EXPECT_EQ(dpgPoolLiveCount(words), before);
  }
}

struct Record {
  void* pointer;
  int number = 7;
};

TEST(dpgPool, NewRecordsAreZeroButForTheirInitialisers) {
  Record* first = dpgPoolNew<Record>();
  // Dirties the block, since the second record is expected to reuse it.
  first->pointer = first;
  first->number = 1;
  dpgPoolDelete(first);
  Record* second = dpgPoolNew<Record>();
  EXPECT_EQ(second->pointer, nullptr);
  EXPECT_EQ(second->number, 7);
  dpgPoolDelete(second);
}

TEST(dpgStringShare, TextsStayWhereTheyAreWhileTheTableGrows) {
  std::vector<const char*> shared;
  for (int i = 0; i < 200000; i++) shared.push_back(dpgStringShare(std::to_string(i).c_str()));
  int moved = 0;
  for (int i = 0; i < 200000; i++) {
    moved += dpgStringShare(std::to_string(i).c_str(), false) != shared[i];
  }
  EXPECT_EQ(moved, 0);
  // Without this growth, the unchanged pointers would prove little.
  EXPECT_GT(dpgStringTableInit()->bucketCount, 100000u);
}

TEST(dpgStringShare, EqualTextsAreOnePointer) {
  std::string text = "bolt";
  const char* shared = dpgStringShare(text.c_str());
  text[0] = 'c';
  EXPECT_STREQ(shared, "bolt");
  EXPECT_EQ(dpgStringShare("bolt", false), shared);
  EXPECT_EQ(dpgStringShare("never shared", false), nullptr);
  // Asks again because a failed lookup must not add the text.
  EXPECT_EQ(dpgStringShare("never shared", false), nullptr);
  EXPECT_EQ(dpgStringShare(nullptr), nullptr);
}

// Uses everything that dpgPurge frees, and then frees its owners, as a job does.
void runJob(const char* partName) {
  const dpgAttrKey* layer = dpgAttrKeyFromName("Layer", false);
  ASSERT_NE(layer, nullptr);
  EXPECT_EQ(layer, dpgLayerKey);
  EXPECT_STREQ(layer->name, "Layer");
  // Must come before dpgAttrListSetName, which shares this very text.
  EXPECT_EQ(dpgStringShare(partName, false), nullptr) << "left over from the job before";

  dpgAttrList* list = dpgAttrListCreate();
  dpgAttrListSetName(list, partName);
  dpgAttrListAddValue(list, layer, dpgStringShare("TOP"));
  EXPECT_STREQ(dpgAttrListGetName(list), partName);

  dpgValueNode* values = nullptr;
  dpgValueListSet(&values, "material", dpgValueCreateString(partName));
  // Compares pointers, not texts: both owners hold the same shared string.
  EXPECT_EQ(values->value->string, dpgAttrListGetName(list));

  dpgHash* table = dpgHashCreate(7, dpgHashString, dpgHashCompareString);
  for (int i = 0; i < 1000; i++) {
    dpgHashAdd(table, dpgStringShare(std::to_string(i).c_str()), dpgPoolNew<Record>());
  }
  EXPECT_NE(dpgHashFind(table, "999"), nullptr);

  dpgHashFree(table);  // dpgPurge frees the records and large blocks
  dpgPoolAlloc(64, false);
  dpgValueListFree(values);
  dpgAttrListDestroy(list);
}

TEST(dpgPurge, TheNextJobStartsClean) {
  // Removes what earlier tests in this process have shared or allocated.
  dpgPurge();
  for (int job = 0; job < 3; job++) {
    runJob("PLATE");
    EXPECT_GT(dpgPoolLiveCount(dpgPoolWords<Record>()), 0u);
    dpgPurge();
    EXPECT_EQ(dpgPoolLiveCount(dpgPoolWords<Record>()), 0u);
    EXPECT_EQ(dpgPoolLiveCount(64), 0u);
  }
}

TEST(dpgPurge, TheLastOneLeavesNothing) {
  runJob("PLATE");
  dpgPurgeLast();
  EXPECT_EQ(dpgLayerKey, nullptr);
  // This call has to precede the next check, because it creates the tables and dpgLayerKey anew.
  EXPECT_EQ(dpgStringShare("PLATE", false), nullptr) << "a user who goes on gets new tables";
  EXPECT_NE(dpgLayerKey, nullptr);
}

}  // namespace
