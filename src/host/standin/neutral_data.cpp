// Neutral data: the views and states of a model as reference-counted objects. They are made from
// the same records as the results of the functions of the interface.

#include "host/standin/serve.h"
#include "host/standin/states.h"
#include "neutral/runtime/ndregistry.h"
#include "neutral/schema/representations.h"
#include "neutral/schema/states.h"
#include "neutral/schema/views.h"

using namespace host;

namespace {

// ---- Parts

xrchandle<xintsequence> pathOf(const Path& path) {
  auto ids = xnew<xintsequence>();
  for (const int id : path) ids->append(id);
  return ids;
}

template <class List, class Records, class Make>
xrchandle<List> listOf(const Records& records, Make make) {
  auto list = xnew<List>();
  for (const auto& record : records) list->append(make(record));
  return list;
}

// Returns the placement of a component as neutral data, the objects by which the CAD program
// describes a model. The first three vectors are the axes of the assembly in the coordinates of the
// component. The fourth one is the origin of the component in the coordinates of the assembly.
xrchandle<ND_BaseMatrix43_L01> frameOf(const Matrix& m) {
  const auto vector = [&m](int x, int y, int z) {
    return xnew<ND_BaseVector_L01_i>(m[x], m[y], m[z]);
  };
  return xnew<ND_BaseMatrix43_L01_i>(vector(0, 4, 8), vector(1, 5, 9), vector(2, 6, 10),
                                     vector(12, 13, 14));
}

// Converts a matrix to neutral data, the objects by which the CAD program describes a model. The
// result has the same 16 elements in the same order.
template <class Data>
xrchandle<Data> matrixOf(const Matrix& m) {
  return xnew<Data>(m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8], m[9], m[10], m[11], m[12],
                    m[13], m[14], m[15]);
}

xrchandle<ND_SimpRepRule_L01> ruleOf(const Path& path, int action) {
  enum { SHOW = 1, HIDE = 2, SUBSTITUTE = 3 };
  const int type = action == ZEM_SIMPREP_SUBSTITUTE ? SUBSTITUTE : isHiddenBy(action) ? HIDE : SHOW;
  return xnew<ND_SimpRepRule_L01_i>(pathOf(path), xnew<ND_SimpRepAction_L01_i>(type, xintNil),
                                    nullptr, nullptr, 0, 0);
}

// Returns the rules of a simplified representation as neutral data, the objects by which the CAD
// program describes a model. Each rule says whether one component is shown. There can't be a rule
// for "all other components". When these are hidden, the list begins with a rule for every
// component that hides it; later rules can replace it.
xrchandle<ND_SimpRepRuleArray_L01> rulesOf(const Model& model, const Representation& record) {
  auto rules = xnew<ND_SimpRepRuleArray_L01>();
  if (isHiddenBy(record.others)) {
    for (const Feature& feature : model.features) {
      if (feature.component) rules->append(ruleOf({feature.id}, record.others));
    }
  }
  for (const RepresentationRule& rule : record.rules) {
    int action = rule.action;
    if (action == ZEM_SIMPREP_DEFAULT) continue;
    if (action == ZEM_SIMPREP_REVERSE) {
      action = isHiddenBy(record.others) ? ZEM_SIMPREP_INCLUDE : ZEM_SIMPREP_EXCLUDE;
    }
    rules->append(ruleOf(rule.path, action));
  }
  return rules;
}

// Returns the components that an explode state moves, with their new placements. The state gives a
// component's new placement or only a shift from the old one. With only a shift, a component that
// doesn't exist is left out, since its old placement isn't known.
xrchandle<ND_ExplStateMembArr> membersOf(const Model& model, const Explode& explode) {
  auto members = xnew<ND_ExplStateMembArr>();
  for (const Move& move : explode.moves) {
    const Component* component = savedComponentAt(model, move.path);
    if (!component && !move.placement) continue;
    const Matrix place = component ? placementOf(*component, move) : *move.placement;
    members->append(xnew<ND_ExplState_Member_L01_i>(pathOf(move.path), frameOf(place), 0));
  }
  return members;
}

// ---- Whole objects; null when the model has nothing of the kind

using Object = xrchandle<xobject>;

Object makeExplodes(const Model& model, const States& states) {
  if (states.explodes.empty()) return nullptr;
  return xnew<ND_ExplStates_L01_i>(
      listOf<ND_ExplStateTotalArr>(states.explodes, [&model](const Explode& explode) {
        return xnew<ND_ExplStateRule_L01_i>(explode.id, ZEM_ITEM_EXPLODE_STATE,
                                            explode.name.c_str(), 0, membersOf(model, explode),
                                            nullptr, nullptr);
      }));
}

Object makeLayerStates(const Model&, const States& states) {
  if (states.layerStates.empty()) return nullptr;
  const auto statusOf = [](const LayerSetting& layer) {
    return xnew<ND_LayerStatus_L01_i>(layer.layer, ZEM_ITEM_LAYER, layer.name.c_str(),
                                      layer.dataStatus);
  };
  return xnew<ND_LayerStates_L01_i>(
      listOf<ND_LayerStateItemSeq_L01>(states.layerStates, [&statusOf](const LayerState& state) {
        return xnew<ND_LayerStateItem_L01_i>(state.id, ZEM_ITEM_LAYER_STATE, state.name.c_str(),
                                             listOf<ND_LayerStatusSeq_L01>(state.layers, statusOf));
      }));
}

Object makeViews(const Model&, const States& states) {
  if (states.views.empty()) return nullptr;
  return xnew<ND_NamedViewSet_L01_i>(
      listOf<ND_NamedViewList_L01>(states.views, [](const View& view) {
        return xnew<ND_NamedView_L01_i>(view.id, ZEM_ITEM_VIEW, view.name.c_str(),
                                        matrixOf<ND_ViewMatrix_i>(view.matrix),
                                        matrixOf<ND_PanZoomMatrix_i>(view.panZoom));
      }));
}

Object makeStyles(const Model&, const States& states) {
  if (states.styles.empty()) return nullptr;
  const auto ruleOfStyle = [](const StyleRule& rule) {
    return xnew<ND_StyleRule_L01_i>(pathOf(rule.path),
                                    xnew<ND_StyleAction_L01_i>(rule.type, rule.look), nullptr,
                                    nullptr, 0, 0);
  };
  return xnew<ND_StylesArray_L01_i>(
      listOf<ND_StyleSeq_L01>(states.styles, [&ruleOfStyle](const Style& style) {
        return xnew<ND_Style_L01_i>(listOf<ND_StyleRuleArray_L01>(style.rules, ruleOfStyle),
                                    style.name.c_str(), style.id, 0, 0);
      }));
}

Object makeRepresentations(const Model& model, const States& states) {
  if (states.representations.empty()) return nullptr;
  return xnew<ND_SimpRepArray_L01_i>(
      listOf<ND_SimpRepSeq_L01>(states.representations,
                                [&model](const Representation& record) {
                                  return xnew<ND_SimpRep_L01_i>(
                                      rulesOf(model, record), record.name.c_str(), record.id, 0, 0);
                                }),
      xintNil);
}

Object makeCombined(const Model&, const States& states) {
  if (states.combined.empty()) return nullptr;
  int active = -1;
  for (const CombinedState& state : states.combined) {
    if (state.isActive) active = state.id;
  }
  const auto itemOf = [](const StateItem& item) {
    return xnew<ND_VMBaseType_L05_i>(item.id, item.type, item.name.c_str(), item.option);
  };
  return xnew<ND_VMCombRep_L05_i>(
      active, listOf<ND_VMCombStateList_L05>(states.combined, [&itemOf](const CombinedState& s) {
        return xnew<ND_VMCombState_L05_i>(s.id, ZEM_ITEM_COMBINED_STATE, s.name.c_str(), 0,
                                          listOf<ND_VMBaseTypeList_L05>(s.items, itemOf));
      }));
}

// ---- Delivery

using Make = Object (*)(const Model& model, const States& states);

class Maker : public ndinstantiator {
 public:
  // A maker creates neutral data of one type, the objects by which the CAD program describes a
  // model. It does so by calling `make` when the plug-in asks for them. Without `make`, it creates
  // nothing; this is for old types that are no longer supported.
  Maker(Model* model, const xrtti& type, Make make) : model_(model), type_(type), make_(make) {}

  const char* getNdType() override { return type_.name(); }
  xobject* instantiate(const char*) override {
    if (!make_) return nullptr;
    const Object object = make_(*model_, model_->record<States>());
    xrcattach(object);  // the caller releases the object
    return object;
  }
  void release(xobject** object) override { xrcrelease(std::exchange(*object, nullptr)); }

 private:
  Model* model_;
  const xrtti& type_;
  Make make_;
};

}  // namespace

namespace serve {

int ZemMdlNeutralDataGet(ZemMdl handle, ndregistry* receivers) {
  Model* model = modelOf(handle);
  struct Link {
    const xrtti& type;
    Make make;
  };
  const std::vector<Link> chains[] = {
      {{ND_VMCombRep_L01::rtti(), nullptr},
       {ND_VMCombRep_L01_v2::rtti(), nullptr},
       {ND_VMCombRep_L05::rtti(), makeCombined}},
      {{ND_SimpRep_J03::rtti(), nullptr}, {ND_SimpRepArray_L01::rtti(), makeRepresentations}},
      {{ND_NamedViewSet_L01::rtti(), makeViews}},
      {{ND_StylesArray_L01::rtti(), makeStyles}},
      {{ND_ExplStates_L01::rtti(), makeExplodes}},
      {{ND_LayerStates_L01::rtti(), makeLayerStates}},
  };
  ndregistry makers;
  for (const std::vector<Link>& chain : chains) {
    std::unique_ptr<ndinstantiator> head;
    for (const Link& link : chain) {
      auto maker = std::make_unique<Maker>(model, link.type, link.make);
      if (head) {
        head->append(std::move(maker));
      } else {
        head = std::move(maker);
      }
    }
    makers.addInstantiator(ZEM_RECEIVER_KIND, ZEM_RECEIVER_VERSIONS, std::move(head));
  }

  std::vector<ndpropagator*> found;
  ndregistry::Buffers buffers;
  receivers->findPropagators(ZEM_RECEIVER_KIND, ZEM_RECEIVER_VERSIONS, found);
  makers.connectPropagators(found, ZEM_RECEIVER_VERSIONS, nullptr, nullptr, buffers);
  const std::string name = model->fileName();
  int status = ZEM_TK_NO_ERROR;
  for (const auto& buffer : buffers) {
    try {
      buffer->propagate(name.c_str());
    } catch (xthrowable* thrown) {  // the other receivers still get their objects
      xrcrelease(thrown);
      status = ZEM_TK_GENERAL_ERROR;
    }
  }
  return status;
}

}  // namespace serve
