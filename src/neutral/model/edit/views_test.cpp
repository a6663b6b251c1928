// Views of collections, held against a vector and a map that are edited the same way.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "neutral/model/elements.h"
#include "neutral/schema/overlays.h"

namespace {

// The type serves as a mark by which the tests recognise an item, so that a whole sequence can be
// compared with a vector of numbers.
xrchandle<ND_Item_J03_m> item(int type) {
  return xnew<ND_Item_J03_m>(xnew<ND_Item_J03_i>("", type, nullptr, 0));
}

// A missing element is left out, so the result is then shorter and the comparison with the
// expected vector fails.
std::vector<int> typesOf(const xrchandle<ND_ItemSeq_J03>& items) {
  std::vector<int> types;
  for (const auto& item : ndElements(items)) types.push_back(item->getType());
  return types;
}

TEST(SequenceView, DoesWhatAVectorDoes) {
  // The fixed seed gives the same edits in every run, so a failure can be repeated.
  std::mt19937 random(1);
  int next = 0;
  for (int round = 0; round < 100; round++) {
    const auto host = xnew<ND_ItemSeq_J03>();
    for (int count = static_cast<int>(random() % 6); count > 0; count--) host->append(item(next++));
    const std::vector<int> before = typesOf(host);
    std::vector<int> expected = before;
    const auto view = xnew<xtcseq_m<ND_ItemSeq_J03>>(host);
    for (int step = 0; step < 30; step++) {
      // `end` runs from 0 to the size and suits insertions, while `place` is an index of an
      // element, or 0 when there is none. With three elements, an `end` of 3 gives place 0 and an
      // `end` of 2 gives place 2.
      const int size = static_cast<int>(expected.size()),
                end = static_cast<int>(random() % (size + 1));
      const int place = size == 0 ? 0 : end % size, type = next++;
      switch (random() % 6) {
        case 0:
          view->insert(end, item(type));
          expected.insert(expected.begin() + end, type);
          break;
        case 1: {
          const auto added = xnew<xtcsequence<xrchandle<ND_Item_J03_m>>>();
          for (const int copy : {type, type}) added->append(item(copy));
          view->insertSequence(end, *added);
          expected.insert(expected.begin() + end, {type, type});
          break;
        }
        case 2:
          view->append(item(type));
          expected.push_back(type);
          break;
        case 3:
          // The range may reach past the last element, and the view must cut it off as `std::min`
          // does for the vector. With three elements and an `end` of 3, the range from 0 to 4
          // removes them all. In an empty sequence nothing is removed.
          view->removeRange(place, end + 1);
          expected.erase(expected.begin() + place, expected.begin() + std::min(end + 1, size));
          break;
        case 4:
          if (size == 0) break;
          view->set(place, item(type));
          expected[place] = type;
          break;
        default:
          if (size == 0) break;
          // Changes the element without calling `set`. The view must show this, and the host must
          // not.
          view->get(place)->getModified()->setType(type);
          expected[place] = type;
      }
      ASSERT_EQ(typesOf(view->getCurrent()), expected);
    }
    ASSERT_EQ(typesOf(host), before);
  }
}

TEST(SequenceView, KeepsAnOverlayThatAnotherViewGetsToo) {
  const auto host = xnew<ND_ItemSeq_J03>();
  host->append(item(1));
  const auto first = xnew<xtcseq_m<ND_ItemSeq_J03>>(host),
             second = xnew<xtcseq_m<ND_ItemSeq_J03>>(host);
  const auto overlay = first->get(0);
  // The second view now holds an overlay that the first one made, next to its own view of the
  // host's element.
  second->append(overlay);
  EXPECT_EQ(first->get(0), overlay);
  EXPECT_EQ(second->get(1), overlay);
  // The one change shows in both views. Element 0 of the second view still comes from the host and
  // keeps the type 1.
  overlay->getModified()->setType(2);
  EXPECT_EQ(typesOf(first->getCurrent()), std::vector{2});
  EXPECT_EQ(typesOf(second->getCurrent()), (std::vector{1, 2}));
}

using Numbers = std::map<std::string, double>;

xrchandle<ND_Value_J03_m> number(double value) {
  const auto simple = xnew<ND_SimpleValue_J03_i>();
  simple->setReal(value);
  return xnew<ND_Value_J03_m>(xnew<ND_Value_J03_i>(simple, 0));
}

// The map sorts by key, so the order of the slots has no influence on the comparison.
Numbers numbersOf(const xrchandle<ND_ValueDict_J03>& values) {
  Numbers numbers;
  for (const auto& [key, value] : ndEntries(values)) {
    numbers[key.c_str()] = value->getValue()->getReal();
  }
  return numbers;
}

// By keys and by slots, which must name the same entry.
TEST(DictionaryView, DoesWhatAMapDoes) {
  std::mt19937 random(1);
  // There are only eight names, a to h, so that edits often hit a key that is already there.
  const auto name = [&] { return std::string(1, static_cast<char>('a' + random() % 8)); };
  for (int round = 0; round < 100; round++) {
    const auto host = xnew<ND_ValueDict_J03>();
    for (int i = 0; i < 4; i++) host->put(name().c_str(), number(i));
    const Numbers before = numbersOf(host);
    Numbers expected = before;
    const auto view = xnew<xtcdict_m<ND_ValueDict_J03>>(host);
    for (int step = 0; step < 30; step++) {
      const double value = random() % 100;
      const std::string key = name();
      // The key is read before the edit, because the expected map knows no slots and a removed
      // entry can no longer tell its key.
      const int slot = static_cast<int>(random() % view->capacity());
      xstring keyThere;
      const bool isUsed = view->keyAt(slot, &keyThere);
      xrchandle<ND_Value_J03_m> found;
      switch (random() % 5) {
        case 0:
          view->put(key.c_str(), number(value));
          expected[key] = value;
          break;
        case 1:
          // Both sides carry out the removal here, and they must agree on whether the key was
          // there.
          ASSERT_EQ(view->remove(key.c_str()), expected.erase(key) > 0);
          break;
        case 2:
          ASSERT_EQ(view->get(key.c_str(), &found), expected.contains(key));
          if (found.isNull()) break;
          // Changes the value that `get` returned without putting it back, so the view must hand
          // out the object that it keeps.
          found->setValue(number(value)->getValue());
          expected[key] = value;
          break;
        case 3:
          if (!isUsed) break;
          view->setValueAt(slot, number(value));
          expected[keyThere.c_str()] = value;
          break;
        default:
          // For an unused slot the view must return false and change nothing.
          ASSERT_EQ(view->removeAt(slot), isUsed);
          if (isUsed) expected.erase(keyThere.c_str());
      }
      ASSERT_EQ(numbersOf(view->getCurrent()), expected);
    }
    ASSERT_EQ(numbersOf(host), before);
  }
}

// Full enough that one more entry would move them all.
TEST(DictionaryView, KeepsItsSlotsWhileItIsRead) {
  const auto host = xnew<ND_ValueDict_J03>();
  for (int i = 0; i < 30; i++) host->put(std::to_string(i).c_str(), number(i));
  const auto view = xnew<xtcdict_m<ND_ValueDict_J03>>(host);
  std::map<std::string, int> visits;
  // The number of slots is read once. If `get` made the dictionary grow, entries would move during
  // the loop and some could be missed.
  const int slots = view->capacity();
  for (int slot = 0; slot < slots; slot++) {
    xstring key;
    xrchandle<ND_Value_J03_m> value;
    if (view->keyAt(slot, &key) && view->get(key, &value)) visits[key.c_str()]++;
  }
  // The size counts different keys, so each entry that the loop missed lowers it.
  EXPECT_EQ(visits.size(), 30u);
}

}  // namespace
