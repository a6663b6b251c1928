// Symbols and their definitions. A definition consists of curves and notes; a symbol shows it at a
// place in the model. A surface finish can have a symbol, too.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "host/standin/annotations.h"

namespace host {

// ---- Definitions: symbol_definitions.cpp

// A curve or a filled polygon in the definition of a symbol.
struct SymbolEntity {
  int id;
  std::shared_ptr<ZemCurvedata> curve;
  std::vector<Point> polygon;  // the points of `curve` when it is a polygon
  std::optional<ZemColor> color;
};

struct SymbolText {
  std::string text;
  double height;
};
using SymbolLine = std::vector<SymbolText>;

// A note in the definition of a symbol. Its place and heights are in inches, whatever the model's
// unit is.
struct SymbolNote {
  int id;
  Point at;
  int justification;
  std::vector<SymbolLine> lines;
  std::optional<ZemColor> color;
};

struct SymbolGroup {
  int id;  // unique in the model
  std::string name;
  std::vector<ZemModelitem> items;
};

struct SymbolDefinition {
  int id;
  std::string path;
  double height;
  int heightType;
  int rim;  // index of the entity at which leaders end; -1 for none
  std::vector<SymbolEntity> entities;
  std::vector<SymbolNote> notes;
  std::vector<SymbolGroup> groups;
};

struct SymbolDefinitions {
  std::map<std::string, SymbolDefinition> byName;  // a map, since symbols point at its entries
  int groupCount = 0;
};

std::vector<SymbolNote>& drawingNotesOf(ZemMdl drawing);

// Item types of symbol definitions and of the groups within them.
constexpr int kSymbolDefinition = 67, kSymbolGroup = 77;
constexpr double kInch = 0.0254;

// The data behind the handle ZemDtlattach: how a symbol or a leader is attached.
struct SymbolAttachment {
  int type;
  Point location;
  std::optional<Selection> selection;
  int arrow;
};
ZemDtlattach handOutAttachment(const SymbolAttachment& attachment);

// ---- Symbols

// A symbol in the model: the data behind the handle ZemDtlsyminstdata.
struct SymbolInstance {
  Model* model;
  const SymbolDefinition* definition;
  Annotation place;  // plane, place, leaders and elbow
  double scale = 1, angle = 0;
  std::optional<Pick> on;
  std::optional<ZemColor> color;
  std::vector<std::pair<std::string, std::string>> texts;  // prompts and values
  std::vector<std::string> groups;  // names of the definition's groups that are shown
  bool isDatumTarget = false;
};

SymbolInstance readSymbol(JsonObject& json, const Annotation& place, Model* model);

// The symbols of a model, by type and id of the annotation that shows them.
struct SymbolInstances {
  std::map<std::pair<int, int>, SymbolInstance> all;
};
SymbolInstance* symbolOf(const ZemModelitem* annotation);  // null for none

}  // namespace host
