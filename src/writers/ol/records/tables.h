// Records of section 0, to which the other sections refer by number, and records of the file
// itself.
#pragma once

#include "writers/ol/records/fields.h"

namespace ol {

// ---- The file

struct HeaderRecord {
  static constexpr Tag tag = Tag::header;
  std::vector<int32_t> sections;  // number and offset of each section, then those of the end

  void describe(Fields& fields) {
    fields.list(Tag::sectionCount, Tag::section, sections, {.width = 2, .numbered = false});
  }
};

struct VersionRecord {
  static constexpr Tag tag = Tag::version;
  enum { MAJOR = 1, MINOR = 2 };
  uint8_t flags = MAJOR | MINOR;
  uint8_t majorVersion = 0;
  uint8_t minorVersion = 0;

  void describe(Fields& fields) {
    fields.value(Tag::flags, flags);
    if (flags & MAJOR) fields.value(Tag::majorVersion, majorVersion);
    if (flags & MINOR) fields.value(Tag::minorVersion, minorVersion);
  }
};

struct SectionRecord {
  static constexpr Tag tag = Tag::section;
  int32_t number = 0;

  void describe(Fields& fields) { fields.value(Tag::sectionNumber, number); }
};

// ---- Appearances and line styles

struct CopyrightRecord {
  static constexpr Tag tag = Tag::copyright;
  Text notice;

  void describe(Fields& fields) { fields.value(Tag::notice, notice); }
};

struct MaterialRecord {
  static constexpr Tag tag = Tag::material;
  std::array<float, 3> ambient = {};
  std::array<float, 3> diffuse = {};
  std::array<float, 3> specular = {};
  float shininess = 0;
  std::array<float, 3> emissive = {};
  float opacity = 1;

  void describe(Fields& fields) {
    fields.value(Tag::ambientColor, ambient);
    fields.value(Tag::diffuseColor, diffuse);
    fields.value(Tag::specularColor, specular);
    fields.value(Tag::specularPower, shininess);
    fields.value(Tag::emissiveColor, emissive);
    fields.value(Tag::opacity, opacity);
  }
};

struct TextureRecord {
  static constexpr Tag tag = Tag::texture;
  Text imageMap;
  Text detailMap;
  std::optional<std::array<float, 16>> matrix;
  uint8_t minify = 0;
  uint8_t magnify = 0;
  uint8_t clampU = 0;
  uint8_t clampV = 0;

  void describe(Fields& fields) {
    fields.value(Tag::imageMap, imageMap);
    fields.value(Tag::detailMap, detailMap);
    fields.optional(Tag::matrixSet, Tag::matrix, matrix);
    fields.value(Tag::minify, minify);
    fields.value(Tag::magnify, magnify);
    fields.value(Tag::clampU, clampU);
    fields.value(Tag::clampV, clampV);
  }
};

// An appearance of faces or lines. It refers to its material and textures by number; -1 means none.
struct AppearanceRecord {
  static constexpr Tag tag = Tag::appearance;
  Text name;
  int32_t material = -1;
  int32_t diffuseTexture = -1;
  uint8_t diffuseModulate = 1;
  int32_t opacityTexture = -1;
  int32_t environmentTexture = -1;
  int32_t bumpTexture = -1;

  void describe(Fields& fields) {
    fields.value(Tag::name, name);
    fields.value(Tag::material, material);
    fields.value(Tag::diffuseTexture, diffuseTexture);
    fields.value(Tag::diffuseModulate, diffuseModulate);
    fields.value(Tag::opacityTexture, opacityTexture);
    fields.value(Tag::environmentTexture, environmentTexture);
    fields.value(Tag::bumpTexture, bumpTexture);
  }
};

struct LineStyleRecord {
  static constexpr Tag tag = Tag::edgelinestyle;
  enum { CUSTOM = 1 };
  enum {
    THICKNESS = 1,
    START_OFFSET = 2,
    END_OFFSET = 4,
    START_STYLE = 8,
    END_STYLE = 16,
    OPACITY = 32
  };
  uint8_t type = 0;
  std::vector<float> pattern;  // used by custom styles
  uint8_t flags = 0;           // tells which of the fields below exist
  float thickness = 0;
  float startOffset = 0;
  float endOffset = 0;
  uint8_t startStyle = 0;
  uint8_t endStyle = 0;
  float opacity = 1;

  void describe(Fields& fields) {
    fields.value(Tag::type, type);
    if (type == CUSTOM) {
      auto length = static_cast<uint8_t>(pattern.size());
      fields.value(Tag::patterndeflen, length);
      fields.rows(Tag::patterndef, pattern, 1, {.width = length, .numbered = false});
    }
    fields.value(Tag::flags, flags);
    if (flags & THICKNESS) fields.value(Tag::thickness, thickness);
    if (flags & START_OFFSET) fields.value(Tag::startoffset, startOffset);
    if (flags & END_OFFSET) fields.value(Tag::endoffset, endOffset);
    if (flags & START_STYLE) fields.value(Tag::startstyle, startStyle);
    if (flags & END_STYLE) fields.value(Tag::endstyle, endStyle);
    if (flags & OPACITY) fields.value(Tag::opacity, opacity);
  }
};

// The number of the line style in which a list of edges or a datum axis (a reference axis of the
// model) is drawn. This record is nested in that of the list or axis.
struct LineStyleUseRecord {
  static constexpr Tag tag = Tag::edgelinestyle;
  int32_t style = 0;

  void describe(Fields& fields) { fields.value(Tag::lineStyle, style); }
};

// ---- Attributes

struct AttributeRecord {
  static constexpr Tag tag = Tag::attribute;
  Text name;
  std::vector<Text> values;

  void describe(Fields& fields) {
    fields.value(Tag::name, name);
    fields.list(Tag::valueCount, Tag::value, values);
  }
};

struct AttributeRuleRecord {
  static constexpr Tag tag = Tag::attributeRule;
  int32_t attribute = 0;
  uint8_t rule = 0;

  void describe(Fields& fields) {
    fields.value(Tag::attribute, attribute);
    fields.value(Tag::value, rule);
  }
};

struct AttributeVisibilityRecord {
  static constexpr Tag tag = Tag::attributeVisibility;
  int32_t attribute = 0;
  std::vector<uint8_t> visible;  // for each value: 1 or 0

  void describe(Fields& fields) {
    fields.value(Tag::attribute, attribute);
    fields.list(Tag::valueCount, Tag::value, visible);
  }
};

// An attribute of a body, face, edge or other element. The attribute and its values are given by
// their indices in the file's table of attributes. This record is nested in that of the element.
struct AttributeUseRecord {
  static constexpr Tag tag = Tag::attributeUse;
  int32_t attribute = 0;
  std::vector<int32_t> values;

  void describe(Fields& fields) {
    fields.value(Tag::attribute, attribute);
    fields.list(Tag::valueCount, Tag::value, values);
  }
};

// ---- The shape

// A feature of the model, such as a hole. The features that belong to it are nested in its record.
struct FeatureRecord {
  static constexpr Tag tag = Tag::feature;
  uint8_t type = 0;
  Text id;
  Text name;

  void describe(Fields& fields) {
    fields.value(Tag::type, type);
    fields.value(Tag::id, id);
    fields.value(Tag::name, name);
  }
};

// The table of texts that occur in several records. These records refer to the texts by index.
struct SymbolsRecord {
  static constexpr Tag tag = Tag::symbols;
  std::vector<Text> texts;

  void describe(Fields& fields) {
    fields.list(Tag::valueCount, Tag::value, texts, {.numbered = false});
  }
};

struct MassPropertyRecord {
  Tag tag = Tag::massProperty;  // or massPropertyDouble
  Text materialName;
  std::optional<double> area;
  std::optional<double> volume;
  std::optional<double> mass;
  std::optional<double> density;
  std::optional<std::array<double, 3>> centre;
  std::optional<std::array<double, 9>> inertia;

  void describe(Fields& fields) {
    fields.value(Tag::materialName, materialName);
    fields.optional(Tag::surfaceAreaSet, Tag::surfaceArea, area);
    fields.optional(Tag::volumeSet, Tag::volume, volume);
    fields.optional(Tag::massSet, Tag::mass, mass);
    fields.optional(Tag::densitySet, Tag::density, density);
    fields.optional(Tag::centerOfMassSet, Tag::centerOfMass, centre);
    fields.optional(Tag::inertiaTensorSet, Tag::inertiaTensor, inertia);
  }
};

struct TolerancesRecord {
  static constexpr Tag tag = Tag::shapeTolerances;
  enum { MODEL = 1, EDGE_LENGTH = 2, EDGE_ANGLE = 4, CHORD_HEIGHT = 8 };
  uint8_t flags = 0;  // tells which tolerances exist
  double model = 0;
  double edgeLength = 0;
  double edgeAngle = 0;
  double chordHeight = 0;

  void describe(Fields& fields) {
    fields.value(Tag::flags, flags);
    if (flags & MODEL) fields.value(Tag::modelTolerance, model);
    if (flags & EDGE_LENGTH) fields.value(Tag::maxEdgeLengthTol, edgeLength);
    if (flags & EDGE_ANGLE) fields.value(Tag::maxEdgeAngleTol, edgeAngle);
    if (flags & CHORD_HEIGHT) fields.value(Tag::maxChordHeightTol, chordHeight);
  }
};

struct BodyRecord {
  static constexpr Tag tag = Tag::body;
  uint8_t type = 0;
  std::array<float, 6> boundingBox = {};
  std::optional<std::array<float, 16>> matrix;
  std::vector<int32_t> regions;

  void describe(Fields& fields) {
    fields.value(Tag::bodyType, type);
    fields.value(Tag::boundingBox, boundingBox);
    fields.optional(Tag::matrixSet, Tag::matrix, matrix);
    fields.list(Tag::regionCount, Tag::region, regions, {.numbered = false});
  }
};

}  // namespace ol
