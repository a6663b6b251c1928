#include "objects/xcontainers.h"

#include <map>

#include "objects/test_types.h"

namespace {

class Nodes : public xtyped<Nodes, xtcsequence<xrchandle<Node>>> {
 public:
  static const xrtti& rtti() {
    static constexpr xrttisequence type("test::Nodes", xrttiOf<Node>, false, xseqLength<Nodes>,
                                        xseqElement<Nodes>);
    return type;
  }
};

std::string show(const xintsequence& sequence) {
  std::string text;
  for (int i = 0; i < sequence.getarraysize(); i++) {
    const int value = sequence.get(i);
    text += value == xintNil ? "." : std::to_string(value);
  }
  return text;
}

TEST(xsequence, Edits) {
  using Edit = void (*)(xintsequence&);
  const struct {
    const char* name;
    Edit edit;
    const char* expected;
  } cases[] = {
      // The sequence holds 1 2 3 4 5.
      {"set past the end", [](auto& s) { s.set(6, 9); }, "12345.9"},
      {"insert", [](auto& s) { s.insert(1, 9); }, "192345"},
      {"insert past the end", [](auto& s) { s.insert(7, 9); }, "12345..9"},
      {"remove, bounds swapped", [](auto& s) { s.removeRange(4, 2); }, "125"},
      {"remove past the end", [](auto& s) { s.removeRange(7, 9); }, "12345"},
      {"remove all", [](auto& s) { s.removeAll(); }, ""},
      {"itself, in front", [](auto& s) { s.insertSequence(0, s); }, "1234512345"},
      {"itself, inside", [](auto& s) { s.insertSequence(2, s); }, "1212345345"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto sequence = xnew<xintsequence>();
    for (int i = 1; i <= 5; i++) sequence->append(i);
    c.edit(*sequence);
    EXPECT_EQ(show(*sequence), c.expected);
  }
}

TEST(xsequence, RefusesWrongIndexes) {
  const auto sequence = xnew<xintsequence>();
  const auto negative = thrownBy([&] { sequence->removeRange(-1, 3); });
  EXPECT_EQ(xnarrow<cipXNegativeIndex>(negative)->getIndex(), -1);
  const auto beyond = thrownBy([&] { sequence->get(0); });
  EXPECT_EQ(xnarrow<cipXInvalidSeqIndex>(beyond)->getCipObject(), xany(sequence));
}

TEST(xsequence, HoldsOneReferenceForEachElement) {
  int living = 0;
  const auto nodes = xnew<Nodes>();
  nodes->set(2, new Node(&living));
  EXPECT_TRUE(nodes->get(0).isNull());
  Node* node = nodes->get(2);
  nodes->insertSequence(0, *nodes);
  EXPECT_EQ(xrcrefcount(node), 2);
  nodes->removeRange(1, 3);
  EXPECT_EQ(xrcrefcount(node), 1);
  thrownBy([&] { nodes->insert(-1, node); });
  EXPECT_EQ(xrcrefcount(node), 1);
  nodes->removeAll();
  EXPECT_EQ(living, 0);
}

TEST(xsequence, HoldsRecordsOfItsUsers) {
  struct Named {
    xrchandle<Node> node;
    xstring name;
  };
  const auto nodes = xnew<xtcsequence<Named>>();
  nodes->set(1, {xnew<Node>(), "a"});
  EXPECT_TRUE(nodes->get(0).node.isNull() && nodes->get(0).name.IsNull());
  EXPECT_EQ(nodes->get(1).name, "a");
  EXPECT_EQ(thrownBy([&] { nodes->appendAny(5); })->getTypeName(), "ciplib::XTypeMismatch");
}

TEST(xsequence, IsReadThroughItsType) {
  const auto bytes = xnew<xbytesequence>();
  bytes->append(5);
  bytes->append(-128);
  const auto& type = xrttiAs<xrttisequence>(bytes->getRtti());
  EXPECT_EQ(type.getLength(bytes), 2);
  EXPECT_EQ(type.getElement(bytes, 0), xany(xbyte(5)));
  EXPECT_TRUE(type.getElement(bytes, 1).isNil());
  EXPECT_EQ(thrownBy([&] { type.getLength(xnew<xintsequence>()); })->getTypeName(),
            "ciplib::XTypeMismatch");
}

// ---- Dictionaries

std::string slots(const xintdictionary& dictionary) {
  std::string text;
  for (int i = 0; i < dictionary.capacity(); i++) {
    xstring key;
    if (dictionary.keyAt(i, &key)) text += std::to_string(i) + key.c_str() + " ";
  }
  return text;
}

TEST(xdictionary, GrowsAndShrinksByItsLoad) {
  const auto dictionary = xnew<xintdictionary>();
  EXPECT_EQ(dictionary->capacity(), 0);
  for (int i = 0; i < 30; i++) dictionary->put(std::to_string(i).c_str(), i);
  EXPECT_EQ(dictionary->capacity(), 32);
  dictionary->put("0", 0);  // the key exists, but the table grows before it is searched
  EXPECT_EQ(dictionary->capacity(), 64);
  dictionary->remove("1");
  EXPECT_EQ(dictionary->capacity(), 64);
  dictionary->remove("2");
  EXPECT_EQ(dictionary->capacity(), 32);
  EXPECT_EQ(dictionary->count(), 28);
  EXPECT_EQ(xintdictionary(29).capacity(), 32);
  EXPECT_EQ(xintdictionary(30).capacity(), 64);
}

// The expected slots were computed separately, in Python.
TEST(xdictionary, OrderFollowsFromTheKeys) {
  const auto dictionary = xnew<xintdictionary>();
  for (const char* key : {"Name", "Type", "", "a", "A", "ñ", "b", "Id", "Reason", "Flags"})
    dictionary->put(key, 1);
  EXPECT_EQ(slots(*dictionary), "0 1Id 3Name 10a 12Reason 13A 18b 24ñ 25Flags 31Type ");
}

TEST(xdictionary, AgreesWithAMap) {
  std::map<std::string, int> expected;
  const auto dictionary = xnew<xintdictionary>();
  std::mt19937 random(7);
  for (int i = 0; i < 20000; i++) {
    const std::string key = std::to_string(random() % 300);
    if (random() % 2) {
      dictionary->put(key.c_str(), i);
      expected[key] = i;
    } else {
      EXPECT_EQ(dictionary->remove(key.c_str()), expected.erase(key) > 0);
    }
    ASSERT_EQ(dictionary->count(), int(expected.size()));
  }
  for (const auto& [key, value] : expected) {
    int found = -1;
    EXPECT_TRUE(dictionary->get(key.c_str(), &found));
    EXPECT_EQ(found, value);
  }
}

TEST(xdictionary, ReleasesWhatItLoses) {
  int living = 0;
  const auto dictionary = xnew<xanydictionary>();
  for (const char* key : {"a", "b", "c"}) dictionary->put(key, new Node(&living));
  dictionary->put("a", 5);
  EXPECT_EQ(living, 2);
  dictionary->remove("b");
  EXPECT_EQ(living, 1);
  dictionary->removeAll();
  EXPECT_EQ(living, 0);
  EXPECT_EQ(dictionary->capacity(), 0);
}

TEST(xdictionary, RefusesWrongKeysAndSlots) {
  const auto dictionary = xnew<xintdictionary>();
  dictionary->put("a", 1);
  const struct {
    const char* name;
    std::function<void()> action;
    const char* exception;
  } cases[] = {
      {"get null", [&] { dictionary->get(nullptr, nullptr); }, "ciplib::XNull"},
      {"put nil", [&] { dictionary->put(xstring(), 1); }, "ciplib::XNull"},
      {"remove null", [&] { dictionary->remove(nullptr); }, "ciplib::XNull"},
      {"negative slot", [&] { dictionary->keyAt(-1, nullptr); }, "ciplib::XNegativeIndex"},
      {"set past the end", [&] { dictionary->setValueAt(32, 1); }, "ciplib::XInvalidDictIndex"},
      {"remove past the end", [&] { dictionary->removeAt(32); }, "ciplib::XInvalidDictIndex"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(thrownBy(c.action)->getTypeName(), c.exception);
  }
  EXPECT_FALSE(dictionary->keyAt(32, nullptr));
  int value = 3;
  EXPECT_FALSE(dictionary->get("b", &value));
  EXPECT_EQ(value, 3);
}

TEST(xdictionary, IsReadThroughItsType) {
  const auto dictionary = xnew<xstringdictionary>();
  dictionary->put("a", "x");
  const auto& type = xrttiAs<xrttidictionary>(dictionary->getRtti());
  xany value;
  EXPECT_TRUE(type.lookup(dictionary, "a", value));
  EXPECT_EQ(value, xany("x"));
  EXPECT_FALSE(type.lookup(dictionary, "b", value));
  EXPECT_EQ(type.getCapacity(dictionary), 32);
}

}  // namespace
