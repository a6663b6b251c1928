// Harnesses and their cables. A cable is a feature that isn't shown itself; another feature, its
// segment, shows the cable's tube.

#include <unordered_map>

#include "host/standin/connectors.h"
#include "host/standin/serve.h"
#include "host/standin/tessellation.h"
#include "host/standin/tubes.h"

using namespace host;

namespace {

struct Cable {
  int id;
  std::string name;
  bool isBundle = false;
  Tube tube;                       // has no points for a bundle that consists of its cables only
  std::vector<Face> pieces;        // the plug-in gets handles to them and asks nothing about them
  ConnectorParameters parameters;  // null for none
};

// `list` only grows, and only while the model is read, so an index in `places` stays right.
struct Cables {
  bool isHarness = false;
  std::vector<Cable> list;
  // The index of each cable in `list`, by the id of its feature. Another feature, the cable's
  // segment, shows the cable; its id leads to the same index.
  std::unordered_map<int, size_t> places;
};

// Finds the cable from the id of its own feature or of its segment, within the model that owns the
// feature. Null means that the feature is neither, which the callers turn into an error.
const Cable* cableOf(const ZemFeature* feature) {
  const Cables& cables = modelOf(feature->owner)->record<Cables>();
  const size_t* place = lookUp(cables.places, feature->id);
  return place ? &cables.list[*place] : nullptr;
}

// Adds the feature that shows the cable. The cable's own feature must be in the model already,
// since its item and status are copied here.
void addSegment(JsonObject& json, int cable, Model* model) {
  const int id = json.get<int>("segment");
  // The segment's item is a copy of the cable's, so only the index differs. It is the size of
  // `features` before the push below, which is where the segment ends up.
  Item item = *model->findItem(ZEM_ITEM_FEATURE, cable);
  item.index = model->features.size();
  // An id of 0 or less is refused, and so is one that another feature has, because emplace doesn't
  // replace an existing entry.
  if (id <= 0 || !model->items[ZEM_ITEM_FEATURE].emplace(id, item).second) {
    json.fail("segment", "isn't an id of its own");
  }
  Feature segment;
  segment.id = id;
  segment.type = ZEM_FEAT_CABLE_SEGMENT;
  // A suppressed cable thus gets a suppressed segment.
  segment.status = model->findFeature(cable)->status;
  segment.parents = {cable};
  model->features.push_back(std::move(segment));
}

// Reads a cable. The model shows most cables by a second feature, the cable's segment. A cosmetic
// cable has no segment and is shown by its own feature.
void readCable(JsonObject& json, Model* model) {
  const bool isCosmetic = json.get("cosmetic", false);
  Cables& cables = model->record<Cables>();
  Feature& feature = addFeature(json, isCosmetic ? ZEM_FEAT_CABLE_COSMETIC : ZEM_FEAT_CABLE, model);
  Cable cable;
  cable.id = feature.id;
  cable.name = model->findItem(ZEM_ITEM_FEATURE, feature.id)->name;
  feature.isVisible = isCosmetic;
  // The bundle that contains this cable becomes its parent. Whether the id really is that of a
  // bundle is checked in readCables, after all cables are read.
  if (json.has("in")) feature.parents = {json.get<int>("in")};
  cable.isBundle = json.get("bundle", false);
  if (!cable.isBundle || json.has("points")) cable.tube = readTube(json, model);
  // There is one piece between each two neighbouring points: 4 points give 3 pieces. The maximum
  // keeps a tube without points at 0 pieces, where 0 - 1 would wrap around to a huge size.
  cable.pieces.resize(std::max<size_t>(cable.tube.points.size(), 1) - 1, {model, 0, nullptr});
  if (json.has("parameters")) {
    cable.parameters = readConnectorParameters(json.object("parameters"));
  }
  // The cable is added to the list only at the end, so the present size is its future index. For
  // the third cable, with id 12 and segment 13, both ids lead to 2.
  cables.places[cable.id] = cables.list.size();
  if (json.has("segment")) {
    addSegment(json, cable.id, model);
    cables.places[json.get<int>("segment")] = cables.list.size();
  }
  cables.list.push_back(std::move(cable));
}

std::vector<ZemSurface> surfacesOf(const Cable& cable) {
  std::vector<ZemSurface> surfaces;
  for (const Face& piece : cable.pieces) surfaces.push_back(handleTo<ZemSurface>(piece));
  return surfaces;
}

}  // namespace

void host::readCables(JsonObject& json, Model* model) {
  Cables& cables = model->record<Cables>();
  cables.isHarness = json.get("harness", false);
  json.forEach("cables", [&](JsonObject& item) { readCable(item, model); });
  // A second pass, because a cable may come before its bundle in the file, and `places` is
  // complete only after the first.
  json.forEach("cables", [&](JsonObject& item) {
    if (!item.has("in")) return;
    const size_t* place = lookUp(cables.places, item.get<int>("in"));
    if (!place || !cables.list[*place].isBundle) item.fail("in", "isn't the id of a bundle");
  });
}

namespace serve {

int ZemHarnessCheck(ZemMdl model, int* flag) {
  return answer(modelOf(model)->record<Cables>().isHarness, flag);
}

int ZemCablingIsHarness(ZemMdl model, int* flag) { return ZemHarnessCheck(model, flag); }

int ZemAssemblyHarnessesCollect(ZemMdl assembly, ZemMdl** harnesses) {
  std::vector<ZemMdl> found;
  if (modelOf(assembly)->record<Cables>().isHarness) found.push_back(assembly);
  *harnesses = handOut(found);
  return ZEM_TK_NO_ERROR;
}

// Collects cables and bundles in the order of the model's features. Segments and cosmetic cables
// have other types and are left out, as are suppressed cables.
int ZemHarnessCablesCollect(ZemMdl harness, ZemFeature** cables) {
  std::vector<ZemFeature> found;
  for (const Feature& feature : modelOf(harness)->features) {
    if (feature.type != ZEM_FEAT_CABLE || feature.status == ZEM_FEAT_SUPPRESSED) continue;
    found.push_back({ZEM_ITEM_FEATURE, feature.id, harness});
  }
  *cables = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemCableNameGet(const ZemFeature* item, char16_t* name) {
  const Cable* cable = cableOf(item);
  return cable ? copyText(cable->name, name, ZEM_NAME_SIZE) : ZEM_TK_INVALID_TYPE;
}

int ZemCableTypeGet(const ZemFeature* item, int* type) {
  const Cable* cable = cableOf(item);
  // The answer is 0 for a bundle and 1 for a single cable.
  return cable ? answer(!cable->isBundle, type) : ZEM_TK_INVALID_TYPE;
}

int ZemCableLengthGet(const ZemFeature* item, double* length) {
  const Cable* cable = cableOf(item);
  // A bundle without a tube of its own has no length, so it gets the same error as a feature that
  // isn't a cable.
  if (!cable || cable->tube.points.empty()) return ZEM_TK_E_NOT_FOUND;
  *length = lengthOf(cable->tube);
  return ZEM_TK_NO_ERROR;
}

int ZemCableColorGet(const ZemFeature* item, ZemColor* color) {
  const Cable* cable = cableOf(item);
  return cable ? answerIf(cable->tube.color, color) : ZEM_TK_INVALID_TYPE;
}

// A cable without parameters gives an empty list, not an error.
int ZemCableParametersCollect(ZemMdl, const ZemFeature* item, ZemConnectorParameter** parameters) {
  const Cable* cable = cableOf(item);
  if (!cable) return ZEM_TK_INVALID_TYPE;
  *parameters =
      handOut(cable->parameters ? *cable->parameters : std::vector<ZemConnectorParameter>());
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureIsCableCosmetic(const ZemFeature* item, int* flag) {
  const Feature* feature = featureOf(item);
  return answer(feature && feature->type == ZEM_FEAT_CABLE_COSMETIC, flag);
}

// The surfaces are the handles that ZemCableSurfacesColorsGet returns too, in the same order,
// while the meshes are made anew in each call, as fine as `input` asks.
int ZemCableSurfacesTessellationsGet(const ZemFeature* item, ZemTessellationInput input,
                                     ZemSurface** surfaces, ZemTessellation** tessellations) {
  const Cable* cable = cableOf(item);
  if (!cable) return ZEM_TK_INVALID_TYPE;
  std::vector<ZemTessellation> meshes;
  for (Face::Mesh& piece : piecesOf(cable->tube, finenessOf(input))) {
    meshes.push_back(handOutTriangles(std::make_shared<Face::Mesh>(std::move(piece))));
  }
  *surfaces = handOut(surfacesOf(*cable));
  *tessellations = handOut(meshes);
  return ZEM_TK_NO_ERROR;
}

// Every piece gets the color of the whole tube, or a default ZemColor if the tube has none.
int ZemCableSurfacesColorsGet(const ZemFeature* item, ZemSurface** surfaces, ZemColor** colors) {
  const Cable* cable = cableOf(item);
  if (!cable) return ZEM_TK_INVALID_TYPE;
  *surfaces = handOut(surfacesOf(*cable));
  *colors = handOut(std::vector(cable->pieces.size(), cable->tube.color.value_or(ZemColor())));
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
