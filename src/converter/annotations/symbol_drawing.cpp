/*
 * Draws the content of a symbol's definition into the markup of one symbol. dtarnSymbolDraw first
 * works out which items are hidden, then has the host visit the lines and after them the notes of
 * the definition, with one Drawing object as the common state. Lines become polylines or filled
 * polygons through the matrix `lines`, and notes become texts through the matrix `notes`. The
 * colour travels through the current appearance of the file, so it is set before the geometry of
 * each item. The symbol's own texts must have been read with dtarnSymbolReadTexts before, or the
 * placeholders in the notes turn into nothing.
 */
#include "converter/annotations/symbol_drawing.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <utility>
#include <vector>

#include "converter/annotations/setup.h"
#include "converter/annotations/text_codes.h"
#include "converter/annotations/text_props.h"
#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/curve.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/memory.h"
#include "geometry/dgl/box.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/polygon.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape.h"

namespace {

// The text of each note begins with this code. drawText relies on it when it inserts the code for
// the justification right behind it.
constexpr std::string_view kNoteStart = "%1Fp";

using ItemKey = std::pair<bool, int32_t>;  // whether it is a note, and its id
// Lines and notes are told apart, so a note with id 7 doesn't hide a line with id 7.
ItemKey keyOf(const ZemModelitem& item) { return {item.type == ZEM_ITEM_NOTE, item.id}; }

// Returns the lines and notes in the active or in the inactive groups of a symbol's definition. A
// symbol shows only the active groups.
std::set<ItemKey> itemsOf(const ZemModelitem* symbol, ZemSymbolGroups which) {
  std::set<ItemKey> found;
  dtarnHostArray<ZemModelitem> groups;
  const int status = ZemDtlsyminstSymgroupsCollect(symbol, which, &groups.data);
  if (status != 0 || !groups.measure()) {
    // A symbol without groups of this sort is normal, so this status gives no message.
    if (status != ZEM_TK_E_NOT_FOUND) dtarnSymbolWarn("ZemDtlsyminstSymgroupsCollect", status);
    return found;
  }
  monitorColour("Processing %d %s groups\n", groups.count,
                which == ZEM_GROUPS_ACTIVE ? "ACTIVE" : "INACTIVE");
  for (int i = 0; i < groups.count; i++) {
    ZemDtlsymgroupdata data = nullptr;
    dtarnHostArray<ZemModelitem> items;
    if (int failure = ZemDtlsymgroupDataGet(&groups.data[i], &data)) {
      dtarnSymbolWarn("ZemDtlsymgroupDataGet", failure);
    } else if ((failure = ZemDtlsymgroupdataGroupitemsCollect(data, &items.data)) != 0) {
      dtarnSymbolWarn("ZemDtlsymgroupdataItemsCollect", failure);
    } else if (items.measure()) {
      monitorColour("Converting Group %d: %d - %d items\n", i, groups.data[i].id, items.count);
      for (int k = 0; k < items.count; k++) {
        monitorColour("    Item %d: %d type %d\n", k, items.data[k].id, items.data[k].type);
        found.insert(keyOf(items.data[k]));
      }
    }
  }
  return found;
}

// Whether this job has already reported that points in symbol definitions aren't converted. One
// message is enough.
struct DroppedPoints {
  bool isReported = false;
};

class Drawing {
 public:
  Drawing(const dtarnSymbolData& symbol, int32_t id, std::set<ItemKey> hidden)
      : symbol_(symbol),
        id_(id),
        job_(symbol.job),
        isOnScreen_(dvfMarkupDrawType(symbol.markup) == DVF_MARKUP_SCREEN),
        octree_(symbol.job->model->node->shape->octree),
        hidden_(std::move(hidden)) {}

  // Problems with one entity are reported and end only its own drawing. The visit goes on with the
  // next one.
  void drawEntity(const ZemModelitem* definition, const ZemModelitem* entity) {
    if (hidden_.count({false, entity->id})) return;
    ZemDtlentitydata data = nullptr;
    if (int status = ZemDtlentityDataGet(entity, definition, &data)) {
      dpgWarning(1, "Failed to retrieve entity data (error %d)\n", status);
      return;
    }
    ZemColor color = {};
    // Must precede drawCurve, because group() picks the group by the appearance that is current at
    // that moment.
    setLook(ZemDtlentitydataColorGet(data, &color) == 0 ? &color : nullptr);
    ZemCurvedata* curve = nullptr;
    const int status = ZemDtlentitydataCurveGet(data, &curve);
    if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
      dtarnSymbolWarn("ZemDtlentitydataCurveGet", status);
    }
    if (status == 0 && curve) drawCurve(*curve);
  }

  void drawNote(const ZemModelitem* definition, const ZemModelitem* note) {
    if (hidden_.count({true, note->id})) return;
    ZemDtlnotedata data = nullptr;
    if (int status = ZemDtlnoteDataGet(note, definition, 1, &data)) {
      dpgWarning(1, "Failed to retrieve Note data(error %d)\n", status);
      return;
    }
    ZemColor color = {};
    setLook(ZemDtlnotedataColorGet(data, &color) == 0 ? &color : nullptr);
    // A height of 0 means that no run of the note has given one yet.
    Note read = {"", 0, {0, 0, 0}};
    // The note is drawn only if both its position and its text could be read; without a position,
    // the text isn't even requested.
    if (readPosition(data, &read) && readText(data, &read)) drawText(data, read);
  }

 private:
  struct Note {
    std::string text;
    double height;
    dmdVector position;
  };

  // A colour of the whole symbol takes precedence, and the appearance that takeColor has set then
  // stays untouched. Otherwise an item without a colour must clear the appearance, or it would get
  // the colour of the item drawn before it.
  void setLook(const ZemColor* color) {
    if (symbol_.hasColor) return;
    if (color) {
      dtarnColorToAppearance(job_, color, 0);
    } else {
      job_->file->context.appearance = nullptr;
    }
  }

  // Looked up anew for each item instead of being stored, since the appearance can change from one
  // item to the next.
  dotGroup* group() const {
    dotLod* lod = dvfMarkupGetLod(symbol_.markup, DVF_MARKUP_LOD_TEXT, true);
    return dotLodGetGroup(lod, job_->file->context.appearance, DOT_VERTEX_PLAIN);
  }

  // Adds a vertex at this point. Returns null if the point isn't finite.
  dotVertex* addVertex(const double point[3]) const {
    // For a symbol on the screen, the matrices already lead to the units of the output, so the
    // point is stored as it is. In a plane they lead to the units of the model, and the other
    // function converts those.
    return isOnScreen_ ? dtarnFileAddMarkupVertexAsIs(job_, point)
                       : dtarnFileAddMarkupVertex(job_, point);
  }

  // Transforms points by the matrix and adds vertices there. Returns an empty list if one of the
  // points isn't finite.
  std::vector<dotVertex*> addVertices(int32_t count, const double (*points)[3],
                                      const double matrix[16]) const {
    std::vector<dotVertex*> vertices;
    for (int32_t i = 0; i < count; i++) {
      double point[3];
      dmdMatrixTransformPoint(point, points[i], matrix);
      vertices.push_back(addVertex(point));
      // One bad point discards the whole list. Otherwise a polyline would jump over the gap, or a
      // polygon would get another shape.
      if (!vertices.back()) return {};
    }
    return vertices;
  }

  // ---- Lines

  void drawCurve(const ZemCurvedata& curve) {
    int type = ZEM_CURVE_NONE;
    if (ZemCurvedataTypeGet(&curve, &type) != 0) return;
    switch (type) {
      case ZEM_CURVE_POINT:
        // Returns the old value and sets the flag in one step, so only the first point of the
        // whole job is reported.
        if (!std::exchange(job_->record<DroppedPoints>().isReported, true)) {
          dpgWarning(1, "Dropping symbol points\n");
        }
        return;
      case ZEM_CURVE_LINE:
        return drawLine(curve);
      case ZEM_CURVE_ARC:
      case ZEM_CURVE_CIRCLE:
      case ZEM_CURVE_B_SPLINE:
      case ZEM_CURVE_ELLIPSE:
        return drawExact(curve);
      case ZEM_CURVE_POLYGON:
        return fillPolygon(curve);
      case ZEM_CURVE_TEXT:
        dpgWarning(2, "Got TXT  symbol entity - not yet supported\n");
        return;
      case ZEM_CURVE_ARROW:
        dpgWarning(2, "Got ARROW symbol entity - not yet supported\n");
        return;
      case ZEM_CURVE_SPLINE:
        dpgWarning(2, "Got SPLINE symbol entity - not yet supported\n");
        return;
      case ZEM_CURVE_COMPOSITE:
        dpgWarning(1, "Got CMP_CRV symbol entity - not yet supported\n");
        return;
      case ZEM_CURVE_ON_SURFACE:
        dpgWarning(1, "Got SRF_CRV symbol entity - not yet supported\n");
        return;
      default:
        dpgWarning(1, "Got unknown symbol entity %d - not yet supported\n", type);
    }
  }

  void drawLine(const ZemCurvedata& curve) {
    double ends[2][3];
    if (int status = ZemLinedataGet(&curve, ends[0], ends[1])) {
      dtarnSymbolWarn("ZemLinedataGet", status);
      return;
    }
    drawPolyline(addVertices(2, ends, symbol_.lines));
  }

  void drawPolyline(const std::vector<dotVertex*>& vertices) {
    // Also catches the empty list that addVertices returns for a point that isn't finite.
    if (vertices.size() < 2) return;
    dotGroupAddPolyline(octree_, group(), static_cast<int32_t>(vertices.size()), vertices.data());
  }

  // Converts the curve to an exact one, transforms it and divides it into lines. The
  // transformation has to come first, because limitsFor measures the curve in the units of the
  // file.
  void drawExact(const ZemCurvedata& curve) {
    dglCurve* exact = dtarnFileConvertZokCurve(job_, &curve);
    if (!exact) {
      dpgWarning(1, "dtarnFileConvertZokCurve failed\n");
      return;
    }
    // The limits for dividing a curve into lines are in the units of the file. So the curve is
    // scaled to these units, and its points are scaled back.
    const double scale = isOnScreen_ ? 1 : job_->file->scale;
    double toFile[16], back[16];
    std::copy_n(symbol_.lines, 16, toFile);
    std::copy_n(dmdIdentity, 16, back);
    dmdMatrixScale(toFile, scale);
    dmdMatrixScale(back, 1 / scale);
    dglCurveTransform(exact, toFile, 0);
    dglMSCurve* holder = dglMSCurveCreate(exact);
    double(*points)[3] = nullptr;
    const int32_t count = dglMSCurveTessellate(holder, limitsFor(exact), &points);
    // The array of points is owned separately from the curve, as it is still needed after the
    // holder has been released.
    const dpgOwned<void> owned(points);
    dglMSCurveRelease(holder);
    drawPolyline(addVertices(count, points, back));
  }

  // Returns how finely a curve of the symbol is divided into lines. The job's own limits fit the
  // size of the model and would be too coarse for a small symbol.
  dglSettings limitsFor(const dglCurve* curve) const {
    constexpr double kShare = 0.001;  // relative to the curve's size: a circle gets some 40 sides
    double box[6];
    dglBoxClear(box);
    dglCurveGetBox(curve, DGL_BOX_EXACT, box);
    // The diagonal of the box serves as the size. A circle of radius 0.005 has a diagonal of about
    // 0.0141, so its lines may deviate from it by about 0.000014.
    const double chordHeight = kShare * length(dmdVector(box + 3) - dmdVector(box));
    dglSettings limits = job_->file->limits;
    // Can only make the division finer than the job's limits, and changes a copy of them. A curve
    // without extent has a diagonal of 0 and keeps the job's value.
    if (chordHeight > 0) limits.maxChordHeight = std::min(limits.maxChordHeight, chordHeight);
    return limits;
  }

  void fillPolygon(const ZemCurvedata& curve) {
    const auto& [points, count] = curve.polygon;
    // Without an array of points the count is taken as 0, so nothing is read through the null
    // pointer. The size check below then ends the drawing, as it does for polygons with fewer than
    // three corners.
    const std::vector<dotVertex*> vertices = addVertices(points ? count : 0, points, symbol_.lines);
    if (vertices.size() < 3) return;
    dotPolygonTriangulate(octree_, DOT_POLYGON_TOLERANT | DOT_POLYGON_POINTS, group(),
                          static_cast<int32_t>(vertices.size()), vertices.data(), nullptr, nullptr,
                          nullptr);
  }

  // ---- Notes

  bool readPosition(ZemDtlnotedata data, Note* note) {
    dtarnOwnedAttachment attachment;
    if (int status = ZemDtlnotedataAttachmentGet(data, &attachment.data)) {
      dpgWarning(2, "ZemDtlnoteDataGet failed (error %d)\n", status);
      return false;
    }
    int type = 0;
    ZemView view = nullptr;
    double point[3] = {};
    ZemSelection selection = nullptr;
    if (int status = ZemDtlattachGet(attachment.data, &type, &view, point, &selection)) {
      dtarnSymbolWarn("ZemDtlsyminstdataAttachmentGet", status);
      return false;
    }
    // A selected item gives the point in place of the attachment. Apart from that, only free notes
    // are accepted, so a parametric one without a selection is reported and not drawn.
    if (type == ZEM_ATTACH_PARAMETRIC && selection) {
      if (int status = ZemSelectionPoint3dGet(selection, point)) {
        dtarnSymbolWarn("ZemSelectionPoint3dGet", status);
        return false;
      }
    } else if (type != ZEM_ATTACH_FREE) {
      dpgWarning(1, "Got symbol note with attach type %d\n", type);
      return false;
    }
    monitorColour(type == ZEM_ATTACH_FREE
                      ? "Got ZEM_DTLATTACHTYPE_FREE symbol note (%g,%g,%g)\n"
                      : "Got ZEM_DTLATTACHTYPE_PARAMETRIC symbol note (%g,%g,%g)\n",
                  point[0], point[1], point[2]);
    note->position = dmdVector(point);
    return true;
  }

  // Reads the text of a note in the symbol's definition. Returns false when it has none.
  bool readText(ZemDtlnotedata data, Note* note) {
    dtarnHostArray<ZemDtlnoteline> lines;
    const int status = ZemDtlnotedataLinesCollect(data, &lines.data);
    if (status != 0 || !lines.measure()) {
      dtarnSymbolWarn("ZemDtlnotedataLinesCollect", status);
      return false;
    }
    for (int i = 0; i < lines.count; i++) {
      // Nothing is added while the text is empty, so the start code stays at the very beginning. A
      // later line whose runs can't be read still leaves its break, and thus an empty line.
      if (!note->text.empty()) note->text += '\n';
      dtarnHostArray<ZemDtlnotetext> texts;
      const int failure = ZemDtlnotelineTextsCollect(lines.data[i], &texts.data);
      if (failure != 0 || !texts.measure()) {
        dtarnSymbolWarn("ZemDtlnotelineTextsCollect", failure);
        continue;
      }
      for (int k = 0; k < texts.count; k++) {
        const size_t before = note->text.size();
        readRun(texts.data[k], note);
        monitorColour("Got text string %d,%d: [%s]\n", i, k, note->text.c_str() + before);
      }
    }
    return !note->text.empty();
  }

  void readRun(ZemDtlnotetext run, Note* note) {
    double height = 0;
    // The first positive height applies to the whole note. Another one in a later run is reported,
    // but the text is still added.
    if (ZemDtlnotetextHeightGet(run, &height) == 0 && height > 0 && height != note->height) {
      monitorColour("Got text height: %g (%g)\n", height, note->height);
      if (note->height > 0) {
        dpgWarning(1, "Got a change in text height\n");
      } else {
        note->height = height;
      }
    }
    char16_t wide[ZEM_LINE_SIZE] = {};
    if (int status = ZemDtlnotetextStringGet(run, wide)) {
      // The run then counts as empty and the note goes on with the next one. Other failures than a
      // missing text are reported once per symbol.
      wide[0] = 0;
      if (status != ZEM_TK_E_NOT_FOUND && !std::exchange(isTextReported_, true)) {
        dpgWarning(1, "Texts of Symbol %d are missing (err = %d)\n", id_, status);
      }
    }
    const std::string narrow = dtarnTextNarrow(wide);
    std::string_view text = narrow;
    constexpr std::string_view kOpen = "@[", kClose = "@]";
    // The marks of a box are removed before the placeholder is looked up, since resolve expects
    // backslashes at both ends. For a SIZE of 10, the run "@[\SIZE\@]" is first cut down to
    // "\SIZE\" and then gives 10 between the two box codes. Both marks are checked separately, so
    // a box can open in one run and close in another.
    const bool opens = text.starts_with(kOpen);
    if (opens) text.remove_prefix(kOpen.size());
    const bool closes = text.ends_with(kClose);
    if (closes) text.remove_suffix(kClose.size());

    if (note->text.empty()) note->text = kNoteStart;
    if (opens) note->text += kCodeBoxOpen;
    // Codes are converted after the replacement, so that those in a text entered for the symbol
    // are converted too.
    note->text += dtarnTextConvertSymbolCodes(resolve(text));
    if (closes) note->text += kCodeBoxClose;
  }

  // Replaces a placeholder such as "\SIZE\" by the text that this symbol has for SIZE. Returns any
  // other text unchanged.
  std::string_view resolve(std::string_view text) const {
    // The size is checked because a single backslash is the first and the last character at once.
    // It is kept as ordinary text.
    if (text.size() < 2 || text.front() != '\\' || text.back() != '\\') return text;
    const auto found = symbol_.texts.find(std::string(text.substr(1, text.size() - 2)));
    // An unknown name gives an empty text, so the placeholder itself doesn't appear in the
    // drawing. The returned view points into the map or into the caller's text and copies neither.
    return found == symbol_.texts.end() ? std::string_view() : found->second;
  }

  // Draws a note of the symbol's definition. The position of the note is at the lower edge of its
  // first line.
  void drawText(ZemDtlnotedata data, const Note& note) {
    constexpr double kSmallest = 0.01, kAboveLine = 0.85;
    const double height = (note.height > 0 ? note.height : kSmallest) * kPlanarTextFactor;
    const double width = kTextWidth * height;
    // The axes are vectors whose lengths are the width and the height of the text. They are in the
    // units of the definition until the matrix is applied below.
    double point[3], axes[2][3] = {{width, 0, 0}, {0, height, 0}};
    const double share = shareToTheLeft(data);
    std::string text = note.text;
    // A single line needs no code for its justification, because moving its start to the left is
    // enough. Several lines of different lengths must also be aligned with each other.
    if (share > 0 && text.find('\n') != std::string::npos) {
      text.insert(kNoteStart.size(), share < 1 ? "%1jc" : "%1jr");
    }
    // Measured before the transformation, in the same units as the position. A centred text of
    // width 8 at x = 10 starts at 10 - 0.5 * 8 = 6.
    const double toTheLeft = share * dtarnTextMeasure(text, width, height).width;
    (note.position - dmdVector(toTheLeft, 0, 0)).store(point);
    dmdMatrixTransformPoint(point, point, symbol_.notes);
    // The axes are directions, so the translation of the matrix must not be applied to them as it
    // is to the point.
    for (double* axis : axes) dmdMatrixTransformDirection(axis, axis, symbol_.notes);
    // Raises the point from the lower edge of the first line by 0.85 of its height, for a height
    // axis of (0, 2, 0) by 1.7. Using the transformed axis makes this right for rotated texts too.
    for (int i = 0; i < 3; i++) point[i] += kAboveLine * axes[1][i];
    monitorColour("Got note text: %g (%g %g) [%s]\n", note.height, note.position.x, note.position.y,
                  text.c_str());
    const auto& [x, y] = axes;
    monitorColour("Symbol text pos: (%g %g %g) (%g %g %g) (%g %g %g)\n", point[0], point[1],
                  point[2], point[0] + x[0], point[1] + x[1], point[2] + x[2], point[0] + y[0],
                  point[1] + y[1], point[2] + y[2]);

    dtarnMarkupDrawText(job_, symbol_.markup, text, point, axes[0], axes[1]);
  }

  // Returns which part of a note's text is to the left of its position: 0 for a left-justified
  // text, 0.5 for a centred one, 1 for a right-justified one.
  static double shareToTheLeft(ZemDtlnotedata data) {
    // A note whose justification can't be read is treated as left-justified. The vertical value is
    // read with it but has no influence.
    int horizontal = ZEM_DTLNOTE_LEFT, vertical = 0;
    if (ZemDtlnotedataJustifGet(data, &horizontal, &vertical) != 0) return 0;
    return horizontal == ZEM_DTLNOTE_CENTRE ? 0.5 : horizontal == ZEM_DTLNOTE_RIGHT ? 1 : 0;
  }

  // Only a reference, so the symbol data must outlive this object. That holds in dtarnSymbolDraw,
  // where the Drawing exists only during the call.
  const dtarnSymbolData& symbol_;
  const int32_t id_;
  bool isTextReported_ = false;
  dtarnFile* const job_;
  const bool isOnScreen_;
  dotOctree* const octree_;
  const std::set<ItemKey> hidden_;
};

// The pointer must be the Drawing that dtarnSymbolDraw hands to the visit. Failures that
// drawEntity reports itself still give 0, so the remaining entities are visited.
int dtarnFileConvertSymbolEntity(const ZemModelitem* definition, const ZemModelitem* entity, int,
                                 void* drawing) {
  return dpgGuard(-1, [=] {
    static_cast<Drawing*>(drawing)->drawEntity(definition, entity);
    return 0;
  });
}

int dtarnFileConvertSymbolNote(const ZemModelitem* definition, const ZemModelitem* note, int,
                               void* drawing) {
  return dpgGuard(-1, [=] {
    static_cast<Drawing*>(drawing)->drawNote(definition, note);
    return 0;
  });
}

}  // namespace

void dtarnSymbolWarn(const char* function, int status) {
  dpgWarning(1, "%s failed (error %d)\n", function, status);
}

void dtarnSymbolReadTexts(ZemDtlsyminstdata data, std::map<std::string, std::string>* texts) {
  dtarnHostArray<ZemDtlvartext> found;
  const int status = ZemDtlsyminstdataVartextsCollect(data, &found.data);
  if (status != 0 || !found.measure()) {
    if (status != ZEM_TK_E_NOT_FOUND) dtarnSymbolWarn("ZemDtlsyminstdataVartextsCollect", status);
    return;
  }
  for (int i = 0; i < found.count; i++) {
    dtarnHostHandle<ZemDtlvartext, ZemDtlvartextFree> owned;
    // Takes over the handle at once, so it is released at the end of each round, also when the
    // texts can't be read.
    owned.data = found.data[i];
    dtarnOwnedText prompt, value;
    if (int failure = ZemDtlvartextDataGet(found.data[i], &prompt.data, &value.data)) {
      dtarnSymbolWarn("ZemDtlvartextDataGet", failure);
      continue;
    }
    const std::string name = dtarnTextNarrow(prompt.data), text = dtarnTextNarrow(value.data);
    monitorColour("Got Vartext %d: [%s] = [%s]\n", i, name.c_str(), text.c_str());
    // The host can list several texts for the same name. A text that somebody has entered takes
    // precedence over a mere placeholder.
    const auto isPlaceholder = [&name](const std::string& t) { return t == name || t == "TEXT"; };
    // Keeps the first text for a name unless it is a placeholder and the new one isn't. If SIZE is
    // listed with "SIZE", "12" and "14", the first is stored, "12" replaces it, and "14" is
    // ignored because the entry is no longer a placeholder.
    const auto [entry, isNew] = texts->emplace(name, text);
    if (isNew || !isPlaceholder(entry->second) || isPlaceholder(text)) continue;
    monitorColour("Changed Vartext %d: [%s] = [%s]\n", i, name.c_str(), text.c_str());
    entry->second = text;
  }
}

void dtarnSymbolDraw(const dtarnSymbolData& symbol, const ZemModelitem* item,
                     const ZemModelitem* definition) {
  // Collects what must not be drawn rather than what must, because the definition can contain
  // items that are in no group, and those are drawn. An item in both an active and an inactive
  // group is removed from the set again and so is drawn as well.
  std::set<ItemKey> hidden = itemsOf(item, ZEM_GROUPS_INACTIVE);
  for (const ItemKey& shown : itemsOf(item, ZEM_GROUPS_ACTIVE)) hidden.erase(shown);
  monitorColour("Processing ALL items\n");
  Drawing drawing(symbol, item->id, std::move(hidden));
  const ZemMdl model = symbol.job->model->model;
  int status = ZemSolidDtlsymdefEntityVisit(model, definition, dtarnFileConvertSymbolEntity,
                                            nullptr, &drawing);
  dtarnVisitFailed(symbol.job->model, "ZemSolidDtlsymdefEntityVisit", status, "lines of symbols");
  // The notes are visited even if the visit of the lines has failed, so that a symbol without its
  // lines can still show its texts.
  status =
      ZemSolidDtlsymdefNoteVisit(model, definition, dtarnFileConvertSymbolNote, nullptr, &drawing);
  dtarnVisitFailed(symbol.job->model, "ZemSolidDtlsymdefNoteVisit", status, "texts of symbols");
}
