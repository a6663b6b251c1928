/*
 * Tests printing and comparing through the traverser, and the texts and lifetime of the
 * framework's exceptions. Small classes supply the shapes that are hard to get otherwise: a union,
 * a base reached on two ways, and a sequence whose getter throws. The printing tests compare whole
 * texts, so they also fix the order of the visitor's calls. The comparing tests build a fresh
 * graph with sample for each case and change one thing in it.
 */
#include "objects/traverser.h"

#include <sstream>

#include "objects/exceptions_remote.h"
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
    // The label has no setter, since it follows from the member that was set last.
    static constexpr xrttiattr label{"discr", xrttiOf<xint>, false, xattribute<&Choice::getdiscr>};
    static constexpr xrttimember members[] = {
        {1, xrttiRow<&Choice::getNumber, &Choice::setNumber>("Number")},
        {2, xrttiRow<&Choice::getText, &Choice::setText>("Text")}};
    static constexpr xrttiunion type("test::Choice", &label, members);
    return type;
  }
  xint getdiscr() { return label; }
  xint getNumber() { return number; }
  // Setting a member also selects it: after setNumber(3) the label is 1 and getText is no longer
  // the member in use.
  void setNumber(xint value) { label = 1, number = value; }
  xstring getText() { return text; }
  void setText(const xstring& value) { label = 2, text = value; }

  // A new Choice has the label nil, which fits neither 1 nor 2, so no member is in use.
  xint label = xintNil, number = xintNil;
  xstring text;
};

// A structure below two that share a base, so that each attribute must come once.
class Side : public virtual Node {
 public:
  // Adds no attributes and no getRtti of its own; it serves only as the second way from Diamond to
  // Node.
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
  // Without this override a Diamond would present itself with the descriptor of Leaf, and the walk
  // would never see Side.
  const xrtti& getRtti() const override { return rtti(); }
  void* castTo(const xrtti& type) override {
    return xcastTo<Node, Leaf, Side, Diamond, xobject>(this, type);
  }
};

// Fails when its elements are read.
class Broken : public xtyped<Broken, xobject> {
 public:
  static const xrtti& rtti() {
    // Reports two elements. Reading the first throws an exception of the framework and reading the
    // second throws an int, so each of the walk's two catch branches is used once.
    static constexpr xrttisequence type(
        "test::Broken", xrttiOf<xint>, false, [](xobject*) { return 2; },
        [](xobject*, int index) -> xany {
          if (index == 0) cipXNull::Throw();
          throw 5;
        });
    return type;
  }
};

// Builds a new graph on each call that covers a structure, a sequence, a dictionary, a union and a
// derived object.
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
  // The same object under a second key is shared but doesn't contain itself, so it must be walked
  // twice and not be reported as repeated.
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
  // Breaks the ring. Otherwise the node would hold a handle to itself and never be freed.
  ring->next = nullptr;

  // Next, Number and Extra come from Node and must appear once, ahead of Size from Leaf.
  EXPECT_EQ(print(xnew<Diamond>(), kSingleLine),
            "test::Diamond { Next : nil Number : nil Extra : nil Size : 0 }");
  EXPECT_EQ(print(xnew<Broken>(), kSingleLine),
            "test::Broken [ 0 : <ERROR: CIP exception> 1 : <ERROR: Unknown exception> ]");
  // With no member for the label the text ends without a closing brace, and the test fixes this.
  EXPECT_EQ(print(xnew<Choice>(), kSingleLine),
            "test::Choice { discr : nil Unknown union attribute");
  auto choice = xnew<Choice>();
  choice->setNumber(3);
  EXPECT_EQ(print(choice, kSingleLine), "test::Choice { discr : 1 Number : 3 }");
}

TEST(cipPrint, LeavesOutWhatIsMarked) {
  // The mark is set on the descriptor, not on the object printed below.
  xrttiAddMetaAttr(cipXFunc::rtti(), "Args", "cipPrintSkip");
  EXPECT_EQ(print(xnew<cipXFunc>("f"), kSingleLine), "ciplib::XFunc { Name : \"f\" }");
}

// ---- Comparing

TEST(cipCompare, FindsEachDifference) {
  const auto equal = sample();
  // The two graphs share no objects, so this passes only if contents are compared rather than
  // addresses.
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
         // Writes the field directly, which leaves the label at 2 on both sides. The difference is
         // then found in the member and not in the discriminator.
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
  // Leaf is a Node with the further attribute Size. This is accepted in the second value only, so
  // swapping the arguments changes the answer.
  EXPECT_TRUE(cipCompare(xnew<Node>(), xnew<Leaf>()));
  EXPECT_FALSE(cipCompare(xnew<Leaf>(), xnew<Node>()));
  EXPECT_TRUE(cipCompare(5, 5));
  EXPECT_FALSE(cipCompare(5, xany()));
}

// ---- Exceptions

TEST(exceptions, AreBlankUntilSet) {
  const auto index = xnew<cipXInvalidSeqIndex>();
  EXPECT_EQ(print(index, kSingleLine),
            "ciplib::XInvalidSeqIndex { Description : \"Sequence index is out of range\" "
            "CipObject : nil Index : nil }");
}

TEST(exceptions, FaultsAreDescribedByTheirDetail) {
  const struct {
    const char* name;
    const char* text;
    xany detail;
    // A text as detail comes first, then the fault's text, then its code. An empty text counts
    // like a missing one, and a detail that isn't a text, such as 5, isn't used.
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
    // A handle comes and goes here, and the exception has to survive it, because the next line
    // still reads it.
    xrchandle<xthrowable>(thrown).release();
    EXPECT_EQ(xnarrow<xportXTimeout>(thrown)->getOpName(), "read");
    // No count frees this exception, so the test destroys it itself.
    xrcdestroy(thrown);
  }
}

}  // namespace
