/*
 * Tests how registries, buffers, version chains, alternates, stores and tracers work together.
 * Makers create objects and count them in the global `seen`, receivers count what arrives there,
 * and the fixture resets it before each test. Most tests register or build both ends, connect
 * them, propagate and compare the counts. Where `living` is checked, it must be back at 0 once the
 * buffers or registries that hold the objects are gone.
 */
#include "neutral/runtime/ndregistry.h"

#include <cstdarg>

#include "neutral/runtime/ndhooks.h"
#include "neutral/runtime/ndinstantiators.h"
#include "neutral/runtime/ndtypedprop.h"
#include "objects/test_types.h"

namespace {

constexpr const char* kNode = "test::Node";
constexpr const char* kLeaf = "test::Leaf";

// Each Node from a Maker gets the address of `living`. Resetting `seen` assigns new values and
// keeps that address valid.
struct Log {
  int made = 0, living = 0, received = 0;
  std::string name;
} seen;

class Maker : public ndinstantiator {
 public:
  explicit Maker(const char* type, bool fails = false) : type_(type), fails_(fails) {}
  const char* getNdType() override { return type_; }
  xobject* instantiate(const char*) override {
    seen.made++;
    if (fails_) return nullptr;
    // Every type other than kLeaf gives a Node, so makers with invented types such as "a" work
    // too.
    xobject* object = std::string(type_) == kLeaf ? new Leaf : new Node(&seen.living);
    // This is the reference that the caller of instantiate gets; release gives it back.
    object->xattach();
    return object;
  }
  void release(xobject** object) override { xrcrelease(std::exchange(*object, nullptr)); }

 private:
  const char* type_;
  bool fails_;
};

bool receiveNode(Node*, const char* name) {
  seen.received++;
  seen.name = name ? name : "";
  return true;
}

template <class T>
auto receiver(bool (*callback)(T*, const char*), const char* type = nullptr) {
  // With a null `type` the receiver goes by the type name of T. With a null callback it refuses
  // every object, which lets a test tell which receiver was asked.
  return std::make_unique<ndxtypedprop_cb<T>>(callback, type);
}

class ndregistryTest : public testing::Test {
 protected:
  void SetUp() override { seen = {}; }
  ndregistry registry;
  // Declared after `registry` and so destroyed before it, because a buffer's destructor calls its
  // instantiator. Tests with local makers must empty this before the makers go.
  ndregistry::Buffers buffers;
};

TEST_F(ndregistryTest, OperationsStandWhereTheHostCallsThem) {
  // The functions are listed in the order of their slots, so one that is inserted or moved in the
  // header shifts the numbers and fails here. hasInstantiatorFor isn't virtual and has no slot.
  const size_t slots[] = {
      slotOf(&ndregistry::addInstantiator),      slotOf(&ndregistry::addPropagator),
      slotOf(&ndregistry::findPropagators),      slotOf(&ndregistry::findInstantiators),
      slotOf(&ndregistry::connectInstantiators), slotOf(&ndregistry::connectPropagators),
      slotOf(&ndregistry::hasPropagatorFor)};
  for (size_t i = 0; i < std::size(slots); i++) EXPECT_EQ(slots[i], i) << i;
  EXPECT_EQ(slotOf(&ndbuffer::instantiate), 0u);
  EXPECT_EQ(slotOf(&ndbuffer::propagate), 1u);
}

TEST_F(ndregistryTest, AnObjectReachesEachReceiverOfItsTypeAndNobodyElse) {
  registry.addPropagator(1, 0xFFFF, receiver<Node>(receiveNode));
  registry.addPropagator(2, 0xFFFF, receiver<Node>(receiveNode));
  registry.addPropagator(3, 0xFFFF, receiver<Node>(receiveNode, "test::Unmade"));
  ndregistry model;
  model.addInstantiator(1, 1, std::make_unique<Maker>(kLeaf));  // no receiver has this type
  model.addInstantiator(1, 1, std::make_unique<Maker>(kNode));

  std::vector<ndpropagator*> all;
  // This registry has no compare function, so key 7 finds the entries with keys 1, 2 and 3.
  registry.findPropagators(7, 1, all);
  ASSERT_EQ(all.size(), 3u);
  model.connectPropagators(all, 1, nullptr, nullptr, buffers);
  // The receiver of "test::Unmade" finds no maker. The other two share one maker, but each buffer
  // gets its own object.
  ASSERT_EQ(buffers.size(), 2u);
  for (const auto& buffer : buffers) EXPECT_TRUE(buffer->propagate("bolt"));
  // The first buffer passes its existing object on under a new name, so two objects make three
  // deliveries.
  EXPECT_TRUE(buffers[0]->propagate("nut"));
  EXPECT_EQ(seen.received, 3);
  EXPECT_EQ(seen.name, "nut");
  EXPECT_EQ(seen.made, 2);  // once for each buffer
  buffers.clear();
  EXPECT_EQ(seen.living, 0);

  std::vector<ndinstantiator*> makers;
  model.findInstantiators(7, 1, makers);
  // A null element must be skipped. As the Leaf maker has no receiver, one buffer remains.
  makers.push_back(nullptr);
  registry.connectInstantiators(makers, 1, buffers);
  ASSERT_EQ(buffers.size(), 1u);
  // From this side the search stops at the first receiver of the type, so the second one gets no
  // buffer.
  EXPECT_EQ(buffers[0]->propagator(), all[0]);
  EXPECT_FALSE(registry.hasPropagatorFor(makers[0], 1));
  EXPECT_TRUE(registry.hasPropagatorFor(makers[1], 1));
  EXPECT_FALSE(registry.hasPropagatorFor(makers[1], 0));
  EXPECT_FALSE(registry.hasPropagatorFor(nullptr, 1));
  // Mask 0 matches nothing, but the old buffer is still dropped, which has to happen before
  // `model` is destroyed.
  registry.connectInstantiators(makers, 0, buffers);
  EXPECT_TRUE(buffers.empty());
}

TEST_F(ndregistryTest, AFilterAndKeysNarrowTheSearch) {
  // The compare function only restricts the find functions: an entry with key 1 is found by 1 and
  // not by 2.
  ndregistry strict([](uint32_t entryKey, uint32_t key) -> int32_t { return entryKey == key; });
  auto maker = std::make_unique<Maker>("a");
  maker->append(std::make_unique<Maker>("b"));
  strict.addInstantiator(1, 1, std::move(maker));
  auto prop = receiver<Node>(nullptr, "a");
  prop->append(receiver<Node>(nullptr, "b"));
  strict.addPropagator(1, 1, std::move(prop));
  std::vector<ndpropagator*> props;
  strict.findPropagators(2, 1, props);
  EXPECT_TRUE(props.empty());
  strict.findPropagators(1, 1, props);
  ASSERT_EQ(props.size(), 1u);

  const auto refuse = [](void* type, const char* ndtype) {
    return strcmp(static_cast<const char*>(type), ndtype) != 0;
  };
  // These are arrays because the context is a pointer to non-const, to which a string literal
  // doesn't convert.
  char a[] = "a", b[] = "b";
  // Both chains are a, b. Refusing b ends the walk after the heads, so the buffer connects the
  // first level instead of the second.
  strict.connectPropagators(props, 1, refuse, b, buffers);
  ASSERT_EQ(buffers.size(), 1u);
  EXPECT_EQ(buffers[0]->propagator(), props[0]);
  // Refusing a rejects the heads themselves, so there is no buffer, although b would be allowed.
  strict.connectPropagators(props, 1, refuse, a, buffers);
  EXPECT_TRUE(buffers.empty());
}

TEST_F(ndregistryTest, ChainsMeetAtTheLastLevelThatAgrees) {
  const struct {
    const char* name;
    std::vector<const char*> made;
    // Index of the receiver in the chain that must be connected, or -1 when no buffer is expected.
    int level;
  } cases[] = {{"whole", {"a", "b", "c"}, 2},
               {"the last differs", {"a", "b", "x"}, 1},
               {"the middle differs", {"a", "x", "c"}, 0},
               {"no chain", {"a"}, 0},
               {"the head differs", {"x", "b", "c"}, -1}};
  auto chain = receiver<Node>(nullptr, "a");
  chain->append(receiver<Node>(nullptr, "b"));
  chain->append(receiver<Node>(receiveNode, "c"));
  // Taken before the chain moves into the registry. The move only passes on ownership, so the
  // pointers stay valid.
  ndpropagator* const levels[] = {chain.get(), chain->next(), chain->next()->next()};
  registry.addPropagator(1, 1, std::move(chain));
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Maker maker(c.made[0]);
    for (size_t i = 1; i < c.made.size(); i++) maker.append(std::make_unique<Maker>(c.made[i]));
    registry.connectInstantiators({&maker}, 1, buffers);
    ASSERT_EQ(buffers.size(), c.level < 0 ? 0u : 1u);
    if (c.level < 0) continue;
    EXPECT_EQ(buffers[0]->propagator(), levels[c.level]);
    EXPECT_EQ(buffers[0]->propagate("x"), c.level == 2);  // only the last level has a function
    // The buffer's destructor calls `maker`, which ends with this round of the loop.
    buffers.clear();
  }
}

TEST_F(ndregistryTest, AlternatesServeTheirNamesWhenBothEndsHaveOne) {
  const struct {
    const char* name;
    bool angleMaker, angleReceiver;
    bool received;
  } cases[] = {{"a<b>", true, true, true},
               {"a<b>", true, false, false},
               {"a<b>", false, true, false},
               {"ab", true, true, false},
               {nullptr, true, true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name ? c.name : "null");
    seen = {};
    Maker maker(kNode);
    // This receiver has no function and refuses everything, so a success proves that the alternate
    // did the work.
    ndxtypedprop_cb<Node> prop(nullptr);
    if (c.angleMaker) maker.setAngleAlt(std::make_unique<Maker>(kNode));
    if (c.angleReceiver) prop.setAngleAlt(receiver<Node>(receiveNode));
    // With an alternate at one end only, both ends fall back to the main pair. "ab" and null ask
    // for plain alternates, which nobody has set here.
    EXPECT_EQ(ndbuffer(&maker, &prop).propagate(c.name), c.received);
    EXPECT_EQ(seen.received, c.received);
  }
}

TEST_F(ndregistryTest, AFailedObjectIsNotMadeAgain) {
  Maker maker(kNode, true);
  ndxtypedprop_cb<Node> prop(receiveNode);
  ndbuffer buffer(&maker, &prop);
  EXPECT_FALSE(buffer.propagate("x"));
  // The first failure has already marked the buffer as instantiated, so this call ends without
  // asking the maker.
  EXPECT_FALSE(buffer.propagate("x"));
  EXPECT_EQ(seen.made, 1);
  EXPECT_EQ(seen.received, 0);
}

TEST_F(ndregistryTest, AReceiverRefusesOtherClasses) {
  // The function accepts whatever it gets, so each refusal below comes from the receiver itself.
  ndxtypedprop_cb<Leaf> prop([](Leaf*, const char*) { return true; });
  EXPECT_STREQ(prop.getNdType(), kLeaf);
  EXPECT_TRUE(prop.propagate(xnew<Leaf>(), "x"));
  EXPECT_FALSE(prop.propagate(xnew<Node>(), "x"));
  EXPECT_FALSE(prop.propagate(nullptr, "x"));
  EXPECT_FALSE(prop.propagate(xuninit<xobject>(), "x"));
}

// Hands out a new Node under either rule of ownership: with a reference counted for the caller, or
// kept alive by `kept` alone.
class Store : public ndstore {
 public:
  explicit Store(bool owned) : owned_(owned) {}
  Found get(void*) override {
    auto made = xnew<Node>(&seen.living);
    if (owned_) made->xattach();
    kept = owned_ ? nullptr : made;
    return {made, owned_};
  }
  bool put(void* sink, xobject* object) override {
    *static_cast<xobject**>(sink) = object;
    return true;
  }
  xrchandle<Node> kept;

 private:
  bool owned_;
};

TEST_F(ndregistryTest, StoredObjectsAreReadAndWrittenThroughReceivers) {
  for (const bool owned : {false, true}) {
    SCOPED_TRACE(owned);
    Store store(owned);
    xobject* written = nullptr;
    {
      ndregistry own;
      own.addPropagator(1, 1, receiver<Node>(receiveNode));
      std::vector<ndpropagator*> props;
      own.findPropagators(1, 1, props);
      const ndinstantiator_stream::Propagators byName = {{"node", props[0]}};
      // "none" isn't in the map, so this instantiator has a null type and fits nothing. The single
      // buffer below comes from the next one.
      own.addInstantiator(1, 1, std::make_unique<ndinstantiator_stream>(byName, "none", nullptr));
      own.addInstantiator(1, 1, std::make_unique<ndinstantiator_stream>(byName, "node", nullptr));
      own.connectPropagators(props, 1, nullptr, nullptr, buffers);
      ASSERT_EQ(buffers.size(), 1u);
      auto writer = std::make_unique<ndinstantiator_buff>(std::move(buffers[0]));
      ndSetSecondaryStore(&store);
      EXPECT_TRUE(writer->writeDataSecondary(&written, "x"));
      // The buffer already holds its object from the call above, so only the write itself can
      // fail.
      EXPECT_FALSE(writer->writeData(&written, "x"));  // there is no primary store
      ndSetSecondaryStore(nullptr);
      // The buffer holds one reference in both cases. When the object isn't owned, `kept` holds
      // the second; `put` counts none.
      EXPECT_EQ(xrcrefcount(written), owned ? 1 : 2);
      // Added last and therefore destroyed first, while the stream instantiator and the receiver
      // that its buffer uses still exist.
      own.addInstantiator(1, 1, std::move(writer));  // gives its object back when the registry goes
    }
    store.kept = nullptr;
    EXPECT_EQ(seen.living, 0);
  }
}

class Tracer : public ndtracer {
 public:
  [[gnu::format(printf, 3, 4)]] void trace(int, const char* format, ...) override {
    char line[200];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    lines.push_back(line);
  }
  void dumpObject(int, xobject* object) override { lines.push_back(object->getTypeName().c_str()); }
  std::vector<std::string> lines;
};

TEST_F(ndregistryTest, ATracerSeesEachStep) {
  Tracer tracer;
  Maker maker(kNode);
  ndxtypedprop_cb<Node> prop(receiveNode);
  ndSetTracer(&tracer);
  // One tracer serves both hooks, so the lines of the buffer and of the receiver appear in their
  // true order.
  ndSetPropTracer(&tracer);
  ndbuffer(&maker, &prop).propagate(nullptr);
  // The tracer is a local object, so the hooks must let go of it before the test ends.
  ndSetTracer(nullptr);
  ndSetPropTracer(nullptr);
  // The lines with braces come from the buffer, where creation is nested in propagation. The three
  // after the inner status come from the receiver, including the dumped object's type name.
  EXPECT_THAT(tracer.lines,
              testing::ElementsAre("propagate test::Node to <null> {", "instantiate test::Node {",
                                   "status = 1 }", "ndtype = test::Node, objname = <null>", kNode,
                                   "status = 1", "status = 1 }"));
}

}  // namespace
