/*
 * Tests the object model from the outside: counting and deletion, narrowing, type descriptors and
 * the variant xany. Many tests hand a counter to a Node and check that it is back at 0 at the end,
 * which shows that the last handle has deleted the object. Tests that provoke an abort collect its
 * message through a hook, and tests that provoke an exception look at the object that thrownBy
 * returns. Properties and attribute words go into the process-wide registry, so they outlast the
 * test that sets them.
 */
#include <thread>

#include "objects/exceptions_remote.h"
#include "objects/test_types.h"
#include "objects/xcontainers.h"
#include "toolkit/core/abort.h"

namespace {

// Global because the hook is a lambda without captures, which has no other place to put its
// messages.
std::vector<std::string> reports;
// While this lives, abort messages are collected and the code under test carries on after them.
// The constructor empties the list, so each test sees its own messages alone.
struct CatchAborts {
  CatchAborts() {
    reports.clear();
    btk_set_abort_hook([](const char* message, const char*, int, const char*) {
      reports.push_back(message);
      return 0;
    });
  }
  ~CatchAborts() { btk_set_abort_hook(nullptr); }
};

// A type whose objects aren't counted. It doesn't override castTo, so it can be narrowed to
// xobject but not to Uncounted. The flag tells a test when the destructor has run.
class Uncounted : public xobject {
 public:
  static const xrtti& rtti() {
    static constexpr xrttiobject type("test::Uncounted", false);
    return type;
  }
  const xrtti& getRtti() const override { return rtti(); }
  explicit Uncounted(bool* deleted) : deleted_(deleted) {}
  ~Uncounted() override { *deleted_ = true; }

 private:
  bool* deleted_;
};

TEST(xobject, HasItsOperationsWhereTheHostCallsThem) {
  const size_t slots[] = {slotOf(&xobject::castTo),     slotOf(&xobject::castToByName),
                          slotOf(&xobject::xreserved1), slotOf(&xobject::xreserved2),
                          slotOf(&xobject::getRtti),    slotOf(&xobject::canDestroy),
                          slotOf(&xobject::onDestroy),  slotOf(&xobject::xattach),
                          slotOf(&xobject::xrelease),   slotOf(&xobject::xdestroy)};
  // The virtual destructor is declared first and takes two entries in the Itanium C++ ABI, so
  // castTo comes at index 2 and xdestroy, the tenth function here, at 11.
  for (size_t i = 0; i < std::size(slots); i++) EXPECT_EQ(slots[i], i + 2) << i;
}

TEST(cipXSerialization, IsMadeInAHandle) {
  const auto source = cipXNativeException::MakeHandle("signal 11");
  const auto made = cipXSerialization::MakeHandle("can't write", source);
  EXPECT_EQ(xrcrefcount(made), 1);
  EXPECT_EQ(made->getDescription(), "can't write");
  EXPECT_EQ(made->getSource(), xrchandle<cipXException>(source));
  EXPECT_EQ(source->getStringRep(), "signal 11");
}

TEST(xobject, CountsItsHolders) {
  int living = 0;
  auto* node = new Node(&living);
  EXPECT_EQ(xrcrefcount(node), 0);
  node->xrelease();  // nobody holds it: nothing happens
  {
    const xrchandle<Node> a = node, b = a;
    // The handle types differ, so the converting constructor runs and adds a reference: a, b and
    // moved make 3.
    xrchandle<xobject> moved = a;
    EXPECT_EQ(xrcrefcount(node), 3);
    // Both handles have the same type here, so the move constructor takes over the pointer and its
    // reference. The count stays at 3 and moved becomes null.
    const xrchandle<xobject> last = std::move(moved);
    EXPECT_EQ(xrcrefcount(node), 3);
    EXPECT_TRUE(moved.isNull());
  }
  EXPECT_EQ(living, 0);
}

TEST(xobject, AnObjectThatRefusesToGoIsFreshAgain) {
  int living = 0;
  auto* node = new Node(&living);
  node->stays = true;
  // The temporary handle raises the count from 0 to 1. Its release finds 1, asks canDestroy, gets
  // a refusal and stores 0 instead of deleting the object.
  xrchandle<Node>(node).release();
  EXPECT_EQ(living, 1);
  EXPECT_EQ(xrcrefcount(node), 0);
  node->stays = false;
  // From 0 the same steps work a second time, and now they delete the object.
  xrchandle<Node>(node).release();
  EXPECT_EQ(living, 0);
}

TEST(xobject, UncountedOnesAreDestroyedByHand) {
  bool deleted = false;
  auto* object = new Uncounted(&deleted);
  // The attach replaces 0 with -1, and the release leaves that value alone, so the object outlives
  // its handle.
  xrchandle<Uncounted>(object).release();
  EXPECT_EQ(xrcrefcount(object), -1);
  EXPECT_FALSE(deleted);
  xrcdestroy(object);
  EXPECT_TRUE(deleted);

  const auto counted = xnew<Node>();
  // xdestroy checks the type before anything else, so the object is still intact when the
  // exception is thrown.
  EXPECT_EQ(thrownBy([&] { counted->xdestroy(); })->getDescription(),
            "Object is reference countable");
  EXPECT_EQ(thrownBy([] { xrcdestroy(xuninit<xobject>()); })->getTypeName(),
            "ciplib::XNotInitialized");
}

TEST(xobject, HandlesKeepWhatTheOldObjectHeld) {
  auto first = xnew<Node>();
  first->next = xnew<Node>();
  Node* second = first->next;
  // The first object is deleted, and with it its handle to the second one.
  first = first->next;
  EXPECT_EQ(first.get(), second);
  // The assignment raised the count from 1 to 2 before it let go of the first object. The
  // destruction of that object brought it back to 1.
  EXPECT_EQ(xrcrefcount(second), 1);
}

TEST(xobject, MarkersAreNeverTouched) {
  xobject* const marker = xuninit<xobject>();
  const xrchandle<Node> handle = xuninit<Node>();
  const xrchandle<xobject> upcast = handle;
  EXPECT_EQ(upcast.get(), marker);
  EXPECT_EQ(xnarrow<Node>(marker), xuninit<Node>());
  EXPECT_EQ(xnarrow<Node>(nullptr), nullptr);
  // The marker passes through two conversions, from Node to xobject in xobjectOf and from there to
  // Leaf in xtryNarrow. Neither may call castTo, since there is no object behind the address.
  EXPECT_EQ(xtryNarrow<Leaf>(handle), xuninit<Leaf>());
  EXPECT_EQ(xnarrow<Leaf>(handle), xuninit<Leaf>());
}

TEST(xobject, NarrowsToItsClassesOnly) {
  const auto leaf = xnew<Leaf>();
  xobject* const object = leaf;
  // castTo returns a void pointer, so it must already have adjusted the address to the class asked
  // for. The comparison with a static_cast checks that.
  EXPECT_EQ(xnarrow<Node>(object), static_cast<Node*>(leaf));
  EXPECT_EQ(xnarrow<xobject>(object), object);
  EXPECT_EQ(xtryNarrow<cipXNull>(object), nullptr);
  // The handle to the new Node is a temporary that is gone once the exception is caught. The
  // exception's own handle keeps the Node alive for the checks below.
  const auto exception = thrownBy([&] { xnarrow<Leaf>(xnew<Node>()); });
  auto* mismatch = xnarrow<cipXTypeMismatch>(exception);
  // On this exception getTypeName gives the name of the expected type, not that of the exception's
  // class. The type actually found comes from the object it carries.
  EXPECT_EQ(mismatch->getTypeName(), "test::Leaf");
  EXPECT_EQ(mismatch->getCipObject().getTypeName(), "test::Node");
}

TEST(xobject, CountsAcrossThreads) {
  int living = 0;
  {
    const xrchandle<Node> held = new Node(&living);
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; i++) {
      // The capture by value gives each thread a reference of its own. Together the 8 threads
      // attach and release 160000 times, so a lost update would most likely show in the final
      // count.
      threads.emplace_back([held] {
        for (int k = 0; k < 20000; k++) xrchandle<Node> copy = held;
      });
    }
    for (auto& thread : threads) thread.join();
    threads.clear();
    EXPECT_EQ(xrcrefcount(held), 1);
  }
  EXPECT_EQ(living, 0);
}

TEST(xobject, SelfMoveIsReported) {
  const CatchAborts aborts;
  auto node = xnew<Node>();
  // swap exchanges the plain pointers without a move assignment, so nothing is reported.
  swap(node, node);
  EXPECT_TRUE(reports.empty());
  auto& same = node;
  // After the report the assignment still runs: the temporary takes the pointer, which leaves node
  // null, and the swap puts it back. So node keeps its object.
  node = std::move(same);
  EXPECT_EQ(reports, std::vector<std::string>{"this != &copy"});
}

// ---- Types

TEST(xrtti, FindsTheFrameworksTypes) {
  for (const char* name : {"bool",          "int",           "string",          "any",
                           "object",        "throwable",     "intseq",          "anydict",
                           "ciplib::XNull", "xrtti",         "xrttibasic",      "xrttienum",
                           "xrttiobject",   "xrttiattr",     "xrttiattrseq",    "xrttistruct",
                           "xrttiarray",    "xrttisequence", "xrttidictionary", "xrttiunion"}) {
    SCOPED_TRACE(name);
    const xrtti* type = xrtti::Find(name);
    ASSERT_TRUE(type);
    EXPECT_STREQ(type->name(), name);
    const bool isDescriptor = std::string_view(name).starts_with("xrtti");
    // Descriptors are static objects that no handle may delete, so their own types must be
    // uncounted.
    EXPECT_FALSE(isDescriptor && type->isRefCounted());
  }
  // Names are compared with their case, so this spelling finds nothing.
  EXPECT_FALSE(xrtti::Find("ciplib::Xnull"));
}

TEST(xrtti, AValueFitsItsAncestors) {
  // The question is put to the type of the value, with the expected type as the argument. So Leaf
  // fits Node, but Node doesn't fit Leaf, and int doesn't fit long either, as there is no
  // widening.
  const struct {
    const xrtti &value, &expected;
    bool fits;
  } cases[] = {
      {Leaf::rtti(), Leaf::rtti(), true},        {Leaf::rtti(), Node::rtti(), true},
      {Leaf::rtti(), xobject::rtti(), true},     {Leaf::rtti(), xany::rtti(), true},
      {Node::rtti(), Leaf::rtti(), false},       {Leaf::rtti(), xrttiOf<xint>(), false},
      {xrttiOf<xint>(), xany::rtti(), true},     {xrttiOf<xint>(), xrttiOf<xlong>(), false},
      {xrttiOf<xint>(), xobject::rtti(), false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.value.name()) + " as " + c.expected.name());
    EXPECT_EQ(c.value.isAssignableFrom(c.expected), c.fits);
  }
}

TEST(xrtti, AttributesAreReadByName) {
  const auto& type = xrttiAs<xrttistruct>(Leaf::rtti());
  const auto leaf = xnew<Leaf>();
  leaf->number = 7;
  // Number belongs to a base of Leaf, so it is found only when the bases are searched too.
  EXPECT_FALSE(type.findAttr("Number", false));
  EXPECT_EQ(type.findAttr("Number", true)->getValue(leaf), xany(7));
  EXPECT_TRUE(type.findAttr("Next", true)->getValue(leaf).isNil());
  xrttiattrseq* all = type.getAllAttrs(true);
  ASSERT_EQ(all->getarraysize(), 4);
  // Inherited attributes come before those of the class itself, and index 3 is the last of the 4.
  EXPECT_EQ(all->get(3)->attribute.getName(), "Size");
  const xany last = xrttiAs<xrttisequence>(*xrtti::Find("xrttiattrseq")).getElement(all, 3);
  EXPECT_EQ(static_cast<xobject*>(last)->getTypeName(), "xrttiattr");
  // The sequence belongs to the caller and its type isn't counted, so it has to be deleted by
  // hand. The attribute objects in it are shared and stay.
  all->xdestroy();
  EXPECT_EQ(thrownBy([] { xrttiAs<xrttistruct>(xobject::rtti()); })->getTypeName(),
            "ciplib::XTypeMismatch");
}

TEST(xrtti, DescriptorsAreObjectsThatNobodyDeletes) {
  auto* type = const_cast<xrtti*>(xrtti::Find("ciplib::XNull"));
  {
    // The first handle sets the count to -1, and from then on handles to the descriptor change
    // nothing.
    const xrchandle<xobject> held(type), again(type);
    EXPECT_EQ(held->getTypeName(), "xrttistruct");
    EXPECT_EQ(xnarrow<xrttiobject>(held), type);
    EXPECT_FALSE(xtryNarrow<xrttiunion>(held));
  }
  // The descriptor is a static object, so xdestroy must leave it in place. The lookup that follows
  // shows that it does.
  type->xdestroy();
  EXPECT_EQ(xrtti::Find("ciplib::XNull")->getName(), "ciplib::XNull");
}

TEST(xrtti, ArraysTakeAnIndexForEachDimension) {
  static constexpr xint dimensions[] = {2, 3};
  // The indices 1 and 2 give 10 * 1 + 2 = 12, so swapped indices would show up as 21.
  constexpr auto element = [](xobject*, const xint* at) { return xany(10 * at[0] + at[1]); };
  static constexpr xrttiarray type("test::Table", dimensions, xrttiOf<xint>, false, element);
  const auto indices = xnew<xintsequence>();
  indices->append(1);
  // One index isn't enough for two dimensions, and the result is nil without a call of the
  // accessor.
  EXPECT_TRUE(type.getElement(nullptr, indices).isNil());
  indices->append(2);
  EXPECT_EQ(type.getElement(nullptr, indices), xany(12));
}

TEST(xrtti, PropertiesBelongToTheName) {
  // A second descriptor with the name of Node that is never registered. It sees what is set
  // through Node::rtti() because properties and words are stored under the name, not the address.
  static constexpr xrttiobject twin("test::Node");
  int value = 0;
  Node::rtti().setProperty("p", &value);
  EXPECT_EQ(twin.getProperty("p"), &value);
  EXPECT_FALSE(twin.getProperty("q"));
  xrttiAddMetaAttr(Node::rtti(), "Next", "cipPrintSkip");
  EXPECT_TRUE(xrttiHasMetaAttr(twin, "Next", "cipPrintSkip"));
  EXPECT_FALSE(xrttiHasMetaAttr(twin, "Number", "cipPrintSkip"));
}

// ---- Variants

TEST(xany, ReservedValuesBecomeKinds) {
  const struct {
    const char* name;
    xany value;
    xanykind kind;
  } cases[] = {
      {"int nil", xintNil, XANY_NIL},
      {"int uninit stays a number", xreserved<xint>::uninit, XANY_INT},
      {"bool nil", xboolNil, XANY_NIL},
      {"bool uninit", xreserved<xbool>::uninit, XANY_UNINIT},
      {"real nil", xrealNil, XANY_NIL},
      {"real uninit", xreserved<xreal>::uninit, XANY_UNINIT},
      {"object nil", static_cast<xobject*>(nullptr), XANY_NIL},
      {"object uninit", xuninit<xobject>(), XANY_UNINIT},
      {"string without text", xstring(), XANY_NIL},
      {"text nil", reinterpret_cast<const char*>(1), XANY_NIL},
      {"text uninit", reinterpret_cast<const char*>(2), XANY_UNINIT},
      {"null text", static_cast<const char*>(nullptr), XANY_STRING},
      {"empty text", "", XANY_STRING},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(c.value.getKind(), c.kind);
  }
  // In the other direction, an uninit or nil variant turns into the reserved value of the type
  // asked for.
  EXPECT_EQ(static_cast<xint>(xany()), xreserved<xint>::uninit);
  EXPECT_EQ(static_cast<xreal>(xany::nil()), xrealNil);
  EXPECT_EQ(static_cast<xobject*>(xany()), xuninit<xobject>());
}

TEST(xany, WrongKindIsReported) {
  const CatchAborts aborts;
  EXPECT_EQ(static_cast<xint>(xany("5")), xreserved<xint>::uninit);
  EXPECT_EQ(reports, std::vector<std::string>{"Can not convert xany to xint."});
}

TEST(xany, ComparesWithinAKind) {
  // Equal numbers of different kinds aren't equal.
  EXPECT_FALSE(xany(1) == xany(xlong(1)));
  EXPECT_TRUE(xany() == xreserved<xint>::uninit && xany::nil() == xintNil && xany(1) == 1);
  EXPECT_EQ(xany("abc") < xany("abd"), 1);
  EXPECT_EQ(xany("abd") < xany("abc"), 0);
  EXPECT_EQ(xany(static_cast<const char*>(nullptr)) < xany(""), 1);
  // The result is more than a yes or no: 1 or 0 within a kind, but 128 when the kinds differ. As a
  // condition 128 counts as true.
  EXPECT_EQ(xany(1) < xany::nil(), 128);
  EXPECT_TRUE(xany(1) <= xany::nil());
}

TEST(xany, AssigningAPartOfWhatItHoldsIsSafe) {
  int living = 0;
  auto* node = new Node(&living);
  node->extra = xany("kept");
  xany value = node;
  // value has the only reference to the node, and the source of the assignment lies inside that
  // node. The new content must be secured before the node is released, or it would be read from a
  // deleted object.
  value = node->extra;
  EXPECT_EQ(living, 0);
  EXPECT_EQ(static_cast<xstring>(value), "kept");
}

TEST(xany, PlainFormKeepsEveryKind) {
  static constexpr const char* names[] = {"red", "green"};
  static constexpr xrttienum color("test::Color", names);
  int living = 0;
  {
    // The order matters: each value stands at the index that equals the number of its kind, from
    // uninit at 0 to the object at 10.
    const xany values[] = {{},         xany::nil(), xint(-5),         xlong(1) << 40,
                           xbyte(-3),  xshort(300), xbool(1),         2.5,
                           xany("añ"), {1, color},  new Node(&living)};
    for (uint32_t kind = 0; kind < std::size(values); kind++) {
      SCOPED_TRACE(kind);
      __xany_c plain = values[kind].getxany_c();
      EXPECT_EQ(plain.kind, kind);
      // back has to hold its own share of a string or an object, because the plain form is
      // released before the two are compared.
      const xany back(plain);
      xany_c_release(&plain);
      EXPECT_EQ(plain.kind, XANY_UNINIT);
      EXPECT_TRUE(back == values[kind]);
    }
    // All plain forms and copies have given up their references, which leaves the one in the
    // array.
    EXPECT_EQ(xrcrefcount(static_cast<xobject*>(values[XANY_OBJECT])), 1);
  }
  EXPECT_EQ(living, 0);

  const CatchAborts catcher;
  __xany_c unknown = {};
  // The kinds above end at 10, so 11 is the first number without a meaning.
  unknown.kind = 11;
  EXPECT_TRUE(xany(unknown).isUninit());
  EXPECT_EQ(reports, std::vector<std::string>{"Can not be here."});
}

// An uninit value must give a null handle. The uninit marker in a handle would crash its user.
TEST(xany, NoValueIsANullHandle) {
  EXPECT_TRUE(xvalueOf<xrchandle<Node>>(xany()).isNull());
  EXPECT_TRUE(xvalueOf<xrchandle<Node>>(xany::nil()).isNull());
}

TEST(xany, ChecksTypes) {
  xany(xnew<Leaf>()).checkType(Node::rtti());
  // The second argument lets nil pass. Without it, as in the next check, nil throws cipXNull.
  xany::nil().checkType(Node::rtti(), true);
  EXPECT_EQ(thrownBy([] { xany::nil().checkType(Node::rtti()); })->getTypeName(), "ciplib::XNull");
  EXPECT_EQ(thrownBy([] { xany(5).checkType(Node::rtti()); })->getTypeName(),
            "ciplib::XTypeMismatch");
}

}  // namespace
