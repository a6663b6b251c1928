/*
 * Checks the plain collection functions, the forward proxies, the context and the name lists by
 * comparing what they return. The collection tests depend on one shared slot, the last exception:
 * a failed call fills it, the next collection call clears it, and lastType empties it, so the
 * order of calls within a test matters. The proxy tests set a factory as a property of a type
 * object, which outlives the test, and clear it again before the local factory goes away.
 */
#include "objects/flat.h"

#include "objects/context.h"
#include "objects/proxies.h"
#include "objects/test_types.h"

namespace {

// Adopting the taken exception makes the handle its owner, so it is released on return. The name
// is copied into the std::string before that happens.
std::string lastType() {
  const auto exception = xrchandle<xthrowable>::adopt(cipTakeLastException());
  return exception.isNull() ? "" : exception->getTypeName().c_str();
}

TEST(flat, FailuresAnswerUninitAndAreKept) {
  auto* numbers = cipIntSeqCreate();
  auto* flags = cipBoolSeqCreate();
  auto* texts = cipStringSeqCreate();
  EXPECT_EQ(xrcrefcount(numbers), 1);

  // The sequence is empty, so index 0 is already out of range.
  EXPECT_EQ(cipIntSeqGet(numbers, 0), -2147483647);
  EXPECT_EQ(lastType(), "ciplib::XInvalidSeqIndex");
  EXPECT_EQ(cipBoolSeqGet(flags, -1), 0x81);
  EXPECT_TRUE(cipHasLastException());
  // This call succeeds, and so it clears the exception that the failed read above has left.
  EXPECT_EQ(cipIntSeqGetArraySize(numbers), 0);
  EXPECT_FALSE(cipHasLastException()) << "each call starts afresh";
  // With false, the xstring takes over the reference that the call returned, so nothing is left
  // for xstring_c_release.
  EXPECT_TRUE(xstring(cipStringSeqGet(texts, 3), false).isUninit());
  EXPECT_EQ(cipRealSeqGetArraySize(nullptr), -2147483647);
  EXPECT_EQ(lastType(), "ciplib::XNotInitialized");
  for (xobject* object : {(xobject*)numbers, (xobject*)flags, (xobject*)texts}) {
    // The count is still 1, as after creation, so the failed calls have left no reference behind.
    EXPECT_EQ(xrcrefcount(object), 1);
    cipReleaseObject(object);
  }
}

TEST(flat, StringsPassTheirReferenceOn) {
  auto* table = cipStringDictCreate();
  cipStringDictPut(table, "a", "x");
  __xstring_c value;
  EXPECT_EQ(cipStringDictGet(table, "a", &value), 1);
  EXPECT_EQ(xstring(value, false), "x");
  // A missing key is an answer, not a failure: the result is 0 instead of 129. The value is
  // written all the same, which is why it can be wrapped in the next line.
  EXPECT_EQ(cipStringDictGet(table, "b", &value), 0);
  EXPECT_TRUE(xstring(value, false).isUninit());
  cipStringDictRemove(table, "b");
  EXPECT_FALSE(cipHasLastException());
  cipReleaseObject(table);
}

TEST(flat, KeepsAnExceptionThatIsSetTwice) {
  cipSetLastException(new cipXNull);
  cipSetLastException(cipGetLastException());
  const auto held = xrchandle<xthrowable>::adopt(cipTakeLastException());
  // One reference has passed from the slot to this handle, the other came from
  // cipGetLastException. Setting the same object a second time must change neither.
  EXPECT_EQ(xrcrefcount(held), 2);
  held->xrelease();  // the one from cipGetLastException
}

TEST(flat, AnswersForMarkers) {
  EXPECT_TRUE(cipIsKindOf(nullptr, xobject::rtti()));
  EXPECT_FALSE(cipIsKindOf(xuninit<xobject>(), xobject::rtti()));
  EXPECT_TRUE(xstring(cipGetTypeName(nullptr), false).IsNull());
  testing::internal::CaptureStdout();
  cipPrintObject(nullptr);
  cipPrintObject(xuninit<xobject>());
  // The capture works on the file descriptor, so text still in the stream's buffer would be
  // missing from it.
  std::cout.flush();
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "niluninit");
}

// ---- Proxies

class NodeProxy : public cipfwdproxyBase {
 public:
  explicit NodeProxy(xobject* target) : target_(target) {}
  xobject* get_xobjectPtr() override { return target_; }

 private:
  // The handle keeps the target alive for as long as the proxy exists.
  xrchandle<xobject> target_;
};

class NodeProxies : public cipProxyFactory {
 public:
  xrchandle<xobject> create(xobject* object) override { return new NodeProxy(object); }
};

TEST(proxies, AreMadeByTheNearestTypeAndTakenOff) {
  const xrchandle<xobject> leaf = xnew<Leaf>();
  EXPECT_TRUE(cipWrapForward(leaf.get()).isNull());
  NodeProxies factory;
  // The factory is set for Node but the wrapped object is a Leaf, so the search has to go on to
  // the base types.
  Node::rtti().setProperty(kProxyFactory, static_cast<cipProxyFactory*>(&factory));
  const xany wrapped = cipWrapForward(xany(leaf));
  // The factory is a local variable; a pointer left in the type would dangle after the test.
  Node::rtti().setProperty(kProxyFactory, nullptr);
  EXPECT_FALSE(wrapped == xany(leaf));
  EXPECT_EQ(cipUnwrapForward(wrapped), xany(leaf));
  EXPECT_TRUE(cipUnwrapForward(xany(leaf)).isNil()) << "no proxy";
  EXPECT_EQ(cipUnwrapForward(5), xany(5));

  const xrchandle<xobject> proxy = new NodeProxy(leaf);
  EXPECT_EQ(cipfwdproxyBase::narrow(proxy)->get_xobjectPtr(), leaf.get());
  EXPECT_EQ(thrownBy([&] { cipfwdproxyBase::narrow(leaf); })->getTypeName(),
            "ciplib::XTypeMismatch");
}

// Also derives from xthrowable, because wrapping an exception must give an exception: xnarrow
// would refuse a NodeProxy here.
class ThrowableProxy : public xthrowable, public cipfwdproxyBase {
 public:
  explicit ThrowableProxy(xobject* target) : target_(target) {}
  xobject* get_xobjectPtr() override { return target_; }

 private:
  xrchandle<xobject> target_;
};

class ThrowableProxies : public cipProxyFactory {
 public:
  xrchandle<xobject> create(xobject* object) override { return new ThrowableProxy(object); }
};

TEST(proxies, StandForExceptions) {
  const xrchandle<xthrowable> exception = xnew<cipXNull>();
  ThrowableProxies factory;
  cipXException::rtti().setProperty(kProxyFactory, static_cast<cipProxyFactory*>(&factory));
  xrchandle<xthrowable> thrown = cipWrapForward(exception);
  cipXException::rtti().setProperty(kProxyFactory, nullptr);
  EXPECT_EQ(cipUnwrapForward(thrown), exception);
  const auto proxy = cipfwdproxyBase::narrow(thrown);
  thrown.release();
  EXPECT_EQ(proxy->get_xobjectPtr(), exception.get()) << "the other handle keeps the proxy";
}

// ---- Context and names

TEST(context, KeepsNamedValues) {
  cipS11nContext context;
  EXPECT_TRUE(context.getProperty("a").isNil());
  context.setProperty("a", 1);
  context.setProperty(2);
  EXPECT_EQ(context.getProperty("a"), xany(1));
  EXPECT_EQ(context.getProperty(), xany(2));
}

TEST(context, NameListsFilter) {
  xstring list;
  // Appending keeps duplicates and their order, giving three entries; only the conversion to a set
  // reduces them to two.
  for (const char* name : {"a", "b", "a"}) cipNameListAppend(&list, name);
  EXPECT_EQ(list, "a;b;a");
  EXPECT_EQ(cipNameListToSet(list)->count(), 2);
  EXPECT_TRUE(cipNameFilter(list).contains("b"));
  EXPECT_FALSE(cipNameFilter(list).contains("c"));
  EXPECT_TRUE(cipNameFilter(xstring()).contains("c"));
  EXPECT_FALSE(cipNameFilter("").contains("c"));
}

}  // namespace
