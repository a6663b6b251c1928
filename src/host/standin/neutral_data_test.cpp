// The test registers receivers as a plug-in does, in the same process.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <sstream>
#include <string>

#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "neutral/runtime/ndregistry.h"
#include "neutral/runtime/ndtypedprop.h"
#include "neutral/schema/representations.h"
#include "neutral/schema/states.h"
#include "neutral/schema/views.h"
#include "objects/traverser.h"
#include "platform/plat/test_folder.h"

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;

namespace {

// Texts of the objects by their types, such as "Style_L01".
std::map<std::string, std::string> received;

// Receives an object as a plug-in would and stores its text under the type's name without the
// namespace. The text begins with the name that the host passed, such as "top.asm". A second
// object of the same type would replace the first.
template <class T>
bool note(T* object, const char* name) {
  std::ostringstream text;
  cipPrint(xany(object), text, kSingleLine);
  const std::string type = T::rtti().name();
  received[type.substr(type.find("::") + 2)] = name + (" " + text.str());
  return true;
}

// Stands for a plug-in whose receiver fails. It needs no return value since it leaves by an
// exception.
template <class T>
bool refuse(T*, const char*) {
  cipXNull::Throw();
}

class NeutralData : public testing::Test {
 protected:
  // `received` and the session outlive a single test, so each test starts by clearing the one and
  // pointing the other at its own folder.
  NeutralData() {
    received.clear();
    host::session.directory = folder_.path;
    folder_.write("block.prt", "{}");
    folder_.write("pair.asm", R"({"components": [{"id": 7, "model": "block.prt"}]})");
    // Component 40 is turned by a quarter, so its axes differ from those of the inverse rotation,
    // and a transposed matrix would show. Component 7 lies inside 41, which gives the
    // representation a path of two ids. Its rule reverses "exclude", so 41/7 is shown. There are
    // no layer states, to cover a type for which the host has nothing.
    folder_.write("top.asm", R"({
      "components": [{"id": 40, "model": "block.prt"}, {"id": 41, "model": "pair.asm"}],
      "views": [{"id": 80, "name": "FRONT"}],
      "representations": [
        {"id": 85, "name": "BARE", "others": "exclude", "rules": {"41/7": "reverse"}}],
      "explodes": [{"id": 90, "name": "APART", "moves": {
        "40": {"at": [0, 0, 30], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]}}}],
      "styles": [{"id": 92, "name": "LINES", "rules": {"40": "wireframe"}}],
      "combined": [
        {"id": 99, "name": "SHOP", "view": "FRONT", "explode": "APART", "active": true}]
    })");
  }
  // Erases the models while the folder still exists, since members are destroyed after this body.
  // The next test can then load other files under the same names.
  ~NeutralData() override { host::eraseAll(); }

  template <class T>
  std::unique_ptr<ndpropagator> receiver(bool (*receive)(T*, const char*) = note<T>) {
    return std::make_unique<ndxtypedprop_cb<T>>(receive);
  }
  void add(std::unique_ptr<ndpropagator> receiver) {
    receivers_.addPropagator(ZEM_RECEIVER_KIND, ZEM_RECEIVER_VERSIONS, std::move(receiver));
  }
  // Returns the status of the delivery. Loading the model is checked separately, so that its
  // failure isn't taken for one of the receivers.
  int deliver(const char* name, int type) {
    host::Model* model = nullptr;
    EXPECT_EQ(host::retrieveModel(name, type, &model), 0);
    return serve::ZemMdlNeutralDataGet(host::handleOf(model), &receivers_);
  }

  TestFolder folder_;
  ndregistry receivers_;
};

TEST_F(NeutralData, ReachesReceiversOfItsTypes) {
  add(receiver<ND_ExplStates_L01>());
  add(receiver<ND_NamedViewSet_L01>());
  add(receiver<ND_StylesArray_L01>());
  add(receiver<ND_LayerStates_L01>());   // the model has none
  add(receiver<ND_SimpRepArray_L05>());  // nor has the host objects of this type
  // One receiver chain offers an old type and a newer one, as the host's own chain does. The host
  // creates nothing for the old type, so only the newer one can arrive.
  auto representations = receiver<ND_SimpRep_J03>();
  representations->append(receiver<ND_SimpRepArray_L01>());
  add(std::move(representations));
  auto combined = receiver<ND_VMCombRep_L01>();
  combined->append(receiver<ND_VMCombRep_L01_v2>());
  combined->append(receiver<ND_VMCombRep_L05>());
  add(std::move(combined));
  // The part is an empty object. Having nothing to deliver is a success, and no receiver is
  // called.
  EXPECT_EQ(deliver("block", ZEM_MDL_PART), 0);
  EXPECT_TRUE(received.empty());
  EXPECT_EQ(deliver("top", ZEM_MDL_ASSEMBLY), 0);
  // Explode states, views, styles, the newer representations and the newest combined states. The
  // receivers for layer states, ND_SimpRepArray_L05 and the old types got nothing.
  EXPECT_EQ(received.size(), 5u);

  // The matrix holds the axes of the assembly in the coordinates of the component.
  EXPECT_THAT(received["ExplStates_L01"],
              AllOf(HasSubstr("top.asm "), HasSubstr("Id : 90 Type : 500 Name : \"APART\""),
                    HasSubstr("[ 0 : 40 ]"), HasSubstr("{ X_Point : 0 Y_Point : -1 Z_Point : 0 }"),
                    HasSubstr("{ X_Point : 0 Y_Point : 0 Z_Point : 30 }")));
  EXPECT_THAT(received["NamedViewSet_L01"],
              AllOf(HasSubstr("Id : 80 Type : 92 Name : \"FRONT\""), HasSubstr("L_30 : 500")));
  EXPECT_THAT(received["StylesArray_L01"],
              AllOf(HasSubstr("[ 0 : 40 ]"), HasSubstr("{ Type : 2 Rep : 1 }")));
  // The rules for `others` come first: all components are hidden but 41/7.
  EXPECT_THAT(received["SimpRepArray_L01"],
              ContainsRegex("0 : 40 ].*Type : 2 .*0 : 41 ].*Type : 2 .*0 : 41 1 : 7 ].*Type : 1 "));
  // The combined state names "APART" in the file, and the object has the id 90 that belongs to it.
  // The active id is 99 because that state is marked as active; without such a mark it would be
  // -1.
  EXPECT_THAT(received["VMCombRep_L05"],
              AllOf(HasSubstr("ActiveId : 99"), HasSubstr("Id : 99 Type : 463 Name : \"SHOP\""),
                    HasSubstr("Id : 90 Type : 500 Name : \"APART\" Option : 1")));
}

TEST_F(NeutralData, AReceiverThatThrowsLeavesTheOthersTheirObjects) {
  // Registered first, so that the exception comes with another receiver still waiting.
  add(receiver<ND_ExplStates_L01>(refuse));
  add(receiver<ND_StylesArray_L01>());
  EXPECT_EQ(deliver("top", ZEM_MDL_ASSEMBLY), ZEM_TK_GENERAL_ERROR);
  // The one object is that of the styles; the failure shows only in the status.
  EXPECT_EQ(received.size(), 1u);
}

}  // namespace
