// Datum tags: labels such as "A" on the items to which geometric tolerances refer.

#include "host/standin/annotations.h"
#include "host/standin/geometry/vector.h"

using namespace host;

namespace {

// Keeps the datum tags of a model and answers questions about them. readTags fills the model's
// Tags record from the JSON input, and tagOf finds a tag there for the functions in `serve`. A
// tag's data has two sources: label, datums, offset and attachment come from Tag, while place,
// plane, elbow and text style come from the annotation with the same item.
struct Tag {
  std::string label;
  std::vector<Collection> datums;
  Point offset;  // from the tip of the tag's triangle to its label, or to its elbow if it has one
  std::optional<Pick> attached;
};

struct Tags {
  std::map<int, Tag> byId;
};

const Tag* tagOf(const ZemModelitem* item) {
  // The keys of byId are ids without a type, so an item of another type with the same id would
  // otherwise pass for a tag.
  if (item->type != ZEM_ITEM_SET_DATUM_TAG) return nullptr;
  return lookUp(modelOf(item->owner)->record<Tags>().byId, item->id);
}

Tag readTag(JsonObject& json, Model* model) {
  Tag tag = {json.get<std::string>("label"), {}, json.get<Point>("offset"), {}};
  // The input may name one datum as a string or several as a list: "A" becomes a list of one name.
  const auto names = json.at("datum").is_string() ? std::vector{json.get<std::string>("datum")}
                                                  : json.get<std::vector<std::string>>("datum");
  for (const std::string& name : names) {
    // Each name gets a collection of its own with one member, so "A" and "B" stay two references.
    // ZemSetdatumtagReferenceGet relies on that member being there.
    tag.datums.push_back(
        {model, ZEM_REFERENCE_SINGLE, {readReference(name, json, "datum", *model)}});
  }
  if (json.has("attached")) tag.attached = readPick(json, "attached", *model);
  return tag;
}

}  // namespace

void host::readTags(JsonObject& json, Model* model) {
  forEachAnnotation(json, "tags", model, [&](JsonObject& item, const Annotation& annotation) {
    // A later tag with the same id replaces the earlier one.
    model->record<Tags>().byId[annotation.id] = readTag(item, model);
  });
}

namespace serve {

int ZemSolidSetdatumtagVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const auto& [id, tag] : modelOf(model)->record<Tags>().byId) {
    const ZemModelitem item = {ZEM_ITEM_SET_DATUM_TAG, id, model};
    // Tags come in ascending order of id until the action or filter leads to a result other than
    // 0, which is passed on.
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemSetdatumtagReferenceGet(const ZemModelitem* item, ZemModelitem* datum) {
  const Tag* tag = tagOf(item);
  if (!tag) return ZEM_TK_BAD_INPUTS;
  *datum = {-1, -1, item->owner};
  // One item can't stand for several datums. A tag with two leaves the type and id at -1 and still
  // counts as a success; ZemSetdatumtagReferencesGet gives them all.
  if (tag->datums.size() != 1) return ZEM_TK_NO_ERROR;
  const auto found = itemOf(modelOf(item->owner), tag->datums[0].members[0]);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  *datum = *found;
  return ZEM_TK_NO_ERROR;
}

int ZemSetdatumtagReferencesGet(const ZemModelitem* item, ZemAnnotationReference** references) {
  std::vector<ZemAnnotationReference> found;
  // By reference, because the handles are made from the collections in the record and must outlast
  // this loop.
  for (const Collection& datum : tagOf(item)->datums) {
    found.push_back({datum.kind, handleTo<ZemReference>(datum)});
  }
  *references = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemSetdatumtagLabelGet(const ZemModelitem* item, char16_t** label) {
  *label = handOutWide(tagOf(item)->label);
  return ZEM_TK_NO_ERROR;
}

int ZemSetdatumtagLocationGet(const ZemModelitem* item, double* origin, double* offset) {
  answer(annotationOf(item)->at, origin);
  return answer(tagOf(item)->offset, offset);
}

int ZemSetdatumtagElbowGet(const ZemModelitem* item, int* flag) {
  return answer(annotationOf(item)->elbow.has_value(), flag);
}

int ZemSetdatumtagElbowlengthGet(const ZemModelitem* item, int, int, double* length,
                                 double* direction) {
  const auto& elbow = annotationOf(item)->elbow;
  // Without an elbow, neither length nor direction is set.
  if (!elbow) return ZEM_TK_E_NOT_FOUND;
  *length = elbow->length;
  return answer(elbow->direction, direction);
}

int ZemSetdatumtagPlaneGet(const ZemModelitem* item, ZemAnnotationPlane* plane) {
  // The plane comes from the annotation; the tag is looked up only to reject items that aren't
  // tags.
  if (!tagOf(item)) return ZEM_TK_BAD_INPUTS;
  *plane = itemOf(modelOf(item->owner), annotationOf(item)->plane);
  return ZEM_TK_NO_ERROR;
}

int ZemSetdatumtagTextstyleGet(const ZemModelitem* item, ZemTextStyle* style) {
  return handOutStyle(annotationOf(item)->style, style);
}

int ZemSetdatumtagAttachmentGet(const ZemModelitem* item, ZemSelection* selection) {
  const Tag* tag = tagOf(item);
  if (!tag) return ZEM_TK_BAD_INPUTS;
  // Tells a tag that is attached to nothing from an item that is no tag, which gives
  // ZEM_TK_BAD_INPUTS.
  if (!tag->attached) return ZEM_TK_E_NOT_FOUND;
  *selection = handOutSelection(modelOf(item->owner), *tag->attached);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
