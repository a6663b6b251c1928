#include "objects/traverser.h"

#include <sstream>

#include "objects/exceptions_remote.h"
#include "objects/serializer.h"
#include "objects/test_types.h"
#include "objects/xcontainers.h"

namespace {

std::string print(const xany& value, unsigned step = 2) {
  std::ostringstream stream;
  cipPrint(value, stream, step);
  return stream.str();
}

// A union of a number and a text, as neutral data has them.
class Choice : public xtyped<Choice, xobject> {
 public:
  static const xrtti& rtti() {
    static constexpr xrttiattr label{"discr", xrttiOf<xint>, false, xattribute<&Choice::getdiscr>};
    static constexpr xrttimember members[] = {
        {1, xrttiRow<&Choice::getNumber, &Choice::setNumber>("Number")},
        {2, xrttiRow<&Choice::getText, &Choice::setText>("Text")}};
    static constexpr xrttiunion type("test::Choice", &label, members);
    return type;
  }
  xint getdiscr() { return label; }
  xint getNumber() { return number; }
  void setNumber(xint value) { label = 1, number = value; }
  xstring getText() { return text; }
  void setText(const xstring& value) { label = 2, text = value; }

  xint label = xintNil, number = xintNil;
  xstring text;
};

// A structure below two that share a base, so that each attribute must come once.
class Side : public virtual Node {
 public:
  static const xrtti& rtti() {
    static constexpr xrttigetter bases[] = {Node::rtti};
    static constexpr xrttistruct type("test::Side", bases, {});
    return type;
  }
};
class Diamond : public virtual Leaf, public virtual Side {
 public:
  static const xrtti& rtti() {
    static constexpr xrttigetter bases[] = {Leaf::rtti, Side::rtti};
    static constexpr xrttistruct type("test::Diamond", bases, {});
    return type;
  }
  const xrtti& getRtti() const override { return rtti(); }
  void* castTo(const xrtti& type) override {
    return xcastTo<Node, Leaf, Side, Diamond, xobject>(this, type);
  }
};

// Fails when its elements are read.
class Broken : public xtyped<Broken, xobject> {
 public:
  static const xrtti& rtti() {
    static constexpr xrttisequence type(
        "test::Broken", xrttiOf<xint>, false, [](xobject*) { return 2; },
        [](xobject*, int index) -> xany {
          if (index == 0) cipXNull::Throw();
          throw 5;
        });
    return type;
  }
};

xrchandle<Node> sample() {
  auto node = xnew<Node>();
  node->number = 7;
  auto numbers = xnew<xintsequence>();
  numbers->append(5);
  numbers->append(xintNil);
  node->extra = xany(numbers);
  node->next = xnew<Leaf>();
  auto table = xnew<xanydictionary>();
  table->put("ñ", xany("x"));
  auto choice = xnew<Choice>();
  choice->setText("t");
  table->put("choice", xany(choice));
  table->put("again", xany(choice));
  node->next->extra = xany(table);
  return node;
}

// ---- Printing

TEST(cipPrint, SimpleValuesAreTheirText) {
  const struct {
    xany value;
    const char* text;
  } cases[] = {{xany(), ""},   {xany::nil(), "nil"}, {5, "5"},
               {"x", "\"x\""}, {xbyte(65), "A"},     {xbool(1), "true"},
               {0.5, "0.5"},   {xshort(-3), "-3"},   {xlong(1) << 40, "1099511627776"}};
  for (const auto& c : cases) EXPECT_EQ(print(c.value), c.text);
}

TEST(cipPrint, ObjectsAreIndentedOrOnOneLine) {
  auto node = xnew<Node>();
  node->number = 1;
  auto numbers = xnew<xintsequence>();
  numbers->append(5);
  numbers->append(6);
  node->extra = xany(numbers);
  EXPECT_EQ(print(node), R"(test::Node
{
  Next : nil
  Number : 1
  Extra : intseq
  [
    0 : 5
    1 : 6
  ]
})");
  EXPECT_EQ(print(node, kSingleLine),
            "test::Node { Next : nil Number : 1 Extra : intseq [ 0 : 5 1 : 6 ] }");
}

TEST(cipPrint, EachOddCaseShowsUp) {
  auto ring = xnew<Node>();
  ring->next = ring;
  EXPECT_EQ(print(ring, kSingleLine), "test::Node { Next : <printed> Number : nil Extra : nil }");
  ring->next = nullptr;

  EXPECT_EQ(print(xnew<Diamond>(), kSingleLine),
            "test::Diamond { Next : nil Number : nil Extra : nil Size : 0 }");
  EXPECT_EQ(print(xnew<Broken>(), kSingleLine),
            "test::Broken [ 0 : <ERROR: CIP exception> 1 : <ERROR: Unknown exception> ]");
  EXPECT_EQ(print(xnew<Choice>(), kSingleLine),
            "test::Choice { discr : nil Unknown union attribute");
  auto choice = xnew<Choice>();
  choice->setNumber(3);
  EXPECT_EQ(print(choice, kSingleLine), "test::Choice { discr : 1 Number : 3 }");
}

TEST(cipPrint, LeavesOutWhatIsMarked) {
  xrttiAddMetaAttr(cipXFunc::rtti(), "Args", "cipPrintSkip");
  EXPECT_EQ(print(xnew<cipXFunc>("f"), kSingleLine), "ciplib::XFunc { Name : \"f\" }");
}

// ---- Comparing

TEST(cipCompare, FindsEachDifference) {
  const auto equal = sample();
  EXPECT_TRUE(cipCompare(equal, sample()));
  using Change = void (*)(Node&);
  const struct {
    const char* name;
    Change change;
  } cases[] = {
      {"number", [](Node& n) { n.number = 8; }},
      {"missing object", [](Node& n) { n.next = nullptr; }},
      {"shorter sequence",
       [](Node& n) { xvalueOf<xrchandle<xintsequence>>(n.extra)->removeRange(0, 1); }},
      {"less derived", [](Node& n) { n.next = xnew<Node>(); }},
      {"missing key",
       [](Node& n) { xvalueOf<xrchandle<xanydictionary>>(n.next->extra)->remove("ñ"); }},
      {"value in a union",
       [](Node& n) {
         auto table = xvalueOf<xrchandle<xanydictionary>>(n.next->extra);
         xany value;
         table->get("choice", &value);
         xvalueOf<xrchandle<Choice>>(value)->text = "u";
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto other = sample();
    c.change(*other);
    EXPECT_FALSE(cipCompare(equal, other));
  }
}

TEST(cipCompare, TheSecondMayHoldMore) {
  EXPECT_TRUE(cipCompare(xnew<Node>(), xnew<Leaf>()));
  EXPECT_FALSE(cipCompare(xnew<Leaf>(), xnew<Node>()));
  EXPECT_TRUE(cipCompare(5, 5));
  EXPECT_FALSE(cipCompare(5, xany()));
}

// ---- Writing and reading

class serializer : public testing::Test {
 protected:
  serializer() {
    xrtti::Register(Node::rtti(), xmake<Node>);
    xrtti::Register(Leaf::rtti(), xmake<Leaf>);
    xrtti::Register(Choice::rtti(), xmake<Choice>);
  }
};

std::string refusal(std::string_view bytes) {
  const auto exception = thrownBy([&] { cipReadValue(bytes); });
  EXPECT_TRUE(xtryNarrow<cipXSerialization>(exception));
  return exception->getDescription().c_str();
}

TEST_F(serializer, ReadsBackWhatItWrote) {
  const auto written = sample();
  const xany read = cipReadValue(cipWriteValue(written));
  EXPECT_EQ(print(read), print(written));
  const auto table =
      xvalueOf<xrchandle<xanydictionary>>(xvalueOf<xrchandle<Node>>(read)->next->extra);
  xany one, other;
  EXPECT_TRUE(table->get("choice", &one) && table->get("again", &other));
  EXPECT_EQ(one, other) << "one object in two places stays one";

  for (const xany& value :
       {xany(), xany::nil(), xany(5), xany(xlong(5)), xany(xbyte(5)), xany(xshort(5)),
        xany(xbool(1)), xany(0.1), xany("ñ"), xany(static_cast<const char*>(nullptr))}) {
    EXPECT_EQ(cipReadValue(cipWriteValue(value)), value);
  }
}

TEST_F(serializer, RefusesCutAndSwollenInput) {
  const std::string bytes = cipWriteValue(sample());
  for (size_t size = 0; size < bytes.size(); size++) refusal(bytes.substr(0, size));
  EXPECT_EQ(refusal(bytes + '\0'), "Bytes are left after the value");
  std::string changed = bytes;
  changed.replace(changed.find("test::Leaf"), 10, "test::Loaf");
  EXPECT_EQ(refusal(changed), "Unknown type test::Loaf");
}

TEST_F(serializer, DamagedInputIsReadOrRefused) {
  const std::string bytes = cipWriteValue(sample());
  std::mt19937 random(7);
  int refused = 0;
  for (int round = 0; round < 20000; round++) {
    std::string damaged = bytes;
    for (int i = random() % 3; i >= 0; i--) damaged[random() % damaged.size()] = char(random());
    try {
      print(cipReadValue(damaged));
    } catch (xthrowable* thrown) {
      xrchandle<xthrowable>::adopt(thrown);
      refused++;
    }
  }
  EXPECT_GT(refused, 10000);
}

TEST_F(serializer, WritesNothingThatCannotBeRead) {
  auto ring = xnew<Node>();
  ring->next = ring;
  EXPECT_EQ(thrownBy([&] { cipWriteValue(ring); })->getDescription(),
            "An object lies inside itself");
  ring->next = nullptr;
  EXPECT_EQ(thrownBy([] { cipWriteValue(xnew<Broken>()); })->getDescription(),
            "Type test::Broken can't be read again");

  // Nobody would own an object that isn't counted.
  auto* timeout = new xportXTimeout;
  EXPECT_EQ(thrownBy([&] { cipWriteValue(timeout); })->getDescription(),
            "Type cipjava::XTimeout can't be read again");
  xrcdestroy(timeout);
  std::string bytes = cipWriteValue(xnew<cipXNull>());
  bytes.replace(bytes.find("ciplib::XNull") - 4, 17,
                std::string("\x11\0\0\0cipjava::XTimeout", 21));
  EXPECT_EQ(refusal(bytes), "Type cipjava::XTimeout can't be read");
  xrchandle<Node> chain;
  for (int i = 0; i < 1001; i++) {
    auto node = xnew<Node>();
    node->next = chain;
    chain = node;
  }
  EXPECT_EQ(thrownBy([&] { cipWriteValue(chain); })->getDescription(),
            "Objects are nested too deeply");
}

// ---- Exceptions

TEST(exceptions, AreBlankUntilSet) {
  const auto index = xnew<cipXInvalidSeqIndex>();
  EXPECT_EQ(print(index, kSingleLine),
            "ciplib::XInvalidSeqIndex { Description : \"Sequence index is out of range\" "
            "CipObject : nil Index : nil }");
  const xany read = cipReadValue(cipWriteValue(index));
  EXPECT_TRUE(cipCompare(index, read));
}

TEST(exceptions, FaultsAreDescribedByTheirDetail) {
  const struct {
    const char* name;
    const char* text;
    xany detail;
    const char* expected;
  } cases[] = {{"detail", "text", "detail", "detail"},
               {"no detail", "text", xany::nil(), "text"},
               {"empty text", "", xany::nil(), "code"},
               {"no text", nullptr, 5, "code"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto fault = thrownBy([&] { cipXBcpFault::Throw("code", c.text, c.detail); });
    EXPECT_EQ(fault->getDescription(), c.expected);
    EXPECT_TRUE(xtryNarrow<cipXSerialization>(fault));
  }
}

TEST(exceptions, ThoseOfTheTransportAreNotCounted) {
  try {
    xportXTimeout::Throw("read");
  } catch (xthrowable* thrown) {
    xrchandle<xthrowable>(thrown).release();
    EXPECT_EQ(xnarrow<xportXTimeout>(thrown)->getOpName(), "read");
    xrcdestroy(thrown);
  }
}

}  // namespace
