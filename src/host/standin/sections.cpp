// Sections: planes, and sketches that are extended through the whole model.

#include "host/standin/geometry/exact_face.h"
#include "host/standin/geometry/placement.h"
#include "host/standin/serve.h"
#include "host/standin/states.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

// The plug-in holds only the owner and the name, so each call searches the model's list again.
// Returns null when no section has that name, which callers have to check.
const Section* sectionOf(const ZemXsec* xsec) {
  return findByName(modelOf(xsec->owner)->record<States>().sections, plat::ToUtf8(xsec->name));
}

// A section shows a model cut along a plane. These are the planes, each stored as a face, because
// the plug-in reads them with the functions for the surfaces of faces.
struct Planes {
  // A map keeps its entries in place when others are added, so the handles that ZemXsecPlaneGet
  // returned for earlier sections stay valid.
  std::map<int, Face> faces;  // by the section's id
};

ZemXsec recordOf(const Section& section, ZemMdl model) {
  ZemXsec xsec = {model, {}};
  copyText(section.name, xsec.name, ZEM_NAME_SIZE);
  return xsec;
}

}  // namespace

void host::readSections(JsonObject& json, Model* model) {
  std::vector<Section>& sections = model->record<States>().sections;
  json.forEach("sections", [&](JsonObject& item) {
    Section section;
    readState(item, ZEM_ITEM_XSEC, sections.size(), model, &section);
    section.plane = readPlacement(item);
    section.isFlipped = item.get("flip", false);
    section.sketch = item.get<std::vector<std::array<double, 2>>>("sketch", {});
    // No points mean a planar section, and two or more an offset one. A single point would give no
    // line in ZemOffsetXsecGet, so reading fails here.
    if (section.sketch.size() == 1) item.fail("sketch", "needs two points");
    section.isOneSided = item.get("onesided", false);
    // The key "only" lists the components that are cut, and "without" those that are left out.
    // When an item has both, "without" isn't read.
    section.cutsListed = item.has("only");
    section.components = readPaths(item, section.cutsListed ? "only" : "without", *model);
    sections.push_back(std::move(section));
  });
}

namespace serve {

int ZemSolidXsecVisit(ZemMdl model, ZemXsecAction action, ZemXsecFilter filter, void* data) {
  for (const Section& section : modelOf(model)->record<States>().sections) {
    const ZemXsec xsec = recordOf(section, model);
    // The record lives only for this turn of the loop, so an action that wants to keep the section
    // has to copy it.
    if (int result = show(&xsec, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemXsecGet(ZemMdl model, int id, ZemXsec* xsec) {
  const Section* section = findById(modelOf(model)->record<States>().sections, id);
  if (!section) return ZEM_TK_E_NOT_FOUND;
  *xsec = recordOf(*section, model);
  return ZEM_TK_NO_ERROR;
}

int ZemXsecIdGet(const ZemXsec* xsec, int* id) {
  const Section* section = sectionOf(xsec);
  return section ? answer(section->id, id) : ZEM_TK_E_NOT_FOUND;
}

int ZemXsecTypeGet(const ZemXsec* xsec, int* type) {
  const Section* section = sectionOf(xsec);
  if (!section) return ZEM_TK_E_NOT_FOUND;
  return answer(section->sketch.empty() ? ZEM_XSEC_PLANAR : ZEM_XSEC_OFFSET, type);
}

int ZemXsecPlaneGet(const ZemXsec* xsec, ZemSurface* surface) {
  const Section* section = sectionOf(xsec);
  if (!section || !section->sketch.empty()) return ZEM_TK_E_NOT_FOUND;
  Model* model = modelOf(xsec->owner);
  // The first request creates the entry and later ones fill the same one again, so a section keeps
  // one handle.
  Face& face = model->record<Planes>().faces[section->id];
  face.model = model;
  face.exact = std::make_shared<ExactFace>();
  face.exact->surface.frame = section->plane;
  *surface = handleTo<ZemSurface>(face);
  return ZEM_TK_NO_ERROR;
}

int ZemXsecFlipGet(const ZemXsec* xsec, int* flip) {
  const Section* section = sectionOf(xsec);
  // The direction is a sign here, -1 for flipped and 1 otherwise, while ZemOffsetXsecGet answers
  // with 1 or 0.
  return section ? answer(section->isFlipped ? -1 : 1, flip) : ZEM_TK_E_NOT_FOUND;
}

int ZemOffsetXsecGet(const ZemXsec* xsec, int, ZemXsecSegment** segments, ZemPoint3d* placement,
                     int* isOneSided, int* isFlipped) {
  const Section* section = sectionOf(xsec);
  if (!section || section->sketch.empty()) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemXsecSegment> lines;
  // Each point is joined to the one before, so three points give two segments. readSections lets
  // no sketch of one point through.
  for (size_t i = 1; i < section->sketch.size(); i++) {
    const auto &from = section->sketch[i - 1], &to = section->sketch[i];
    lines.push_back({0, {from[0], from[1]}, {to[0], to[1]}});
  }
  *segments = handOut(lines);
  // Fills four points from the plane's matrix, so the caller's array needs room for four.
  copyRows(section->plane, placement[0], placement[1], placement[2], placement[3]);
  *isOneSided = section->isOneSided;
  *isFlipped = section->isFlipped;
  return ZEM_TK_NO_ERROR;
}

int ZemXsecExcludeCompGet(const ZemXsec* xsec, int* include, ZemAsmcomppath** components) {
  const Section* section = sectionOf(xsec);
  if (!section) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemAsmcomppath> paths;
  // The same list has two meanings, and the caller has to look at `include`: 1 for the components
  // that are cut, 0 for those that aren't.
  for (const Path& path : section->components) {
    paths.push_back(pathOf(modelOf(xsec->owner), path));
  }
  *include = section->cutsListed;
  *components = handOut(paths);
  return ZEM_TK_NO_ERROR;
}

int ZemAsmpathArrayFree(ZemAsmcomppath** paths) {
  giveBack(*paths);
  *paths = nullptr;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
