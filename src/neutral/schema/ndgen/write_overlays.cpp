// Generates overlays and copies: see neutral/runtime/overlay.h.
#include <algorithm>

#include "neutral/schema/ndgen/code.h"
#include "neutral/schema/ndgen/write.h"

namespace {

// How the copy of an object keeps an attribute.
struct Part {
  const Attribute* attribute;
  std::string owner;    // the class that declares the getter
  std::string value;    // type that the getter returns
  std::string overlay;  // class that the copy holds instead; empty for the value itself
};

class OverlayWriter : CodeWriter {
 public:
  explicit OverlayWriter(const Schema& schema) : schema_(schema) {}

  std::string header();
  std::string source();

 private:
  std::vector<const Type*> types() const;
  std::vector<Part> parts(const Type& type) const;
  std::string overlayOf(const Type& owner, const Attribute& attribute) const;
  // A leaf is copied as a data object.
  static std::string copyClass(const Type& type) {
    return type.className() + (type.is("leaf") ? "_i" : "_mi");
  }

  void copyHeader(const Type& type);
  void overlayHeader(const Type& type);
  void copySource(const Type& type);
  void overlaySource(const Type& type);
  void copyAttributes(const Type& type);
  void copyVariant(const Type& type);

  const Schema& schema_;
};

std::vector<const Type*> OverlayWriter::types() const {
  std::vector<const Type*> types;
  for (const SchemaFile& file : schema_.files) {
    for (const auto& type : file.types) {
      if (type->hasOverlay()) types.push_back(type.get());
    }
  }
  return types;
}

std::string OverlayWriter::overlayOf(const Type& owner, const Attribute& attribute) const {
  const Type* type = schema_.find(attribute.type);
  if (!type || owner.is("leaf") || attribute.is("shared")) return "";
  if (type->hasOverlay()) return type->className() + "_m";
  const Type* element = schema_.find(type->element);
  if (!element || !element->hasOverlay()) return "";
  return (type->kind == Type::sequence ? "xtcseq_m<" : "xtcdict_m<") + type->className() + ">";
}

std::vector<Part> OverlayWriter::parts(const Type& type) const {
  std::vector<Part> parts;
  for (const Type* owner : schema_.line(type)) {
    for (const Attribute& attribute : owner->attributes) {
      parts.push_back({&attribute, owner->className(), passed(schema_, attribute.type),
                       overlayOf(type, attribute)});
    }
  }
  return parts;
}

// ---- Header

std::string OverlayWriter::header() {
  put("// Made from the schema: the overlays of all types that can be edited.\n#pragma once\n\n");
  put("#include \"neutral/runtime/overlay.h\"\n");
  for (const SchemaFile& file : schema_.files) {
    if (std::any_of(file.types.begin(), file.types.end(),
                    [](const auto& type) { return type->hasOverlay(); })) {
      put("#include \"neutral/schema/$.h\"\n", file.name);
    }
  }
  put("\n");
  for (const Type* type : types()) put("class $_m;\n", type->className());
  for (const Type* type : types()) {
    if (!type->is("leaf")) copyHeader(*type);
  }
  for (const Type* type : types()) overlayHeader(*type);
  return std::move(out_);
}

void OverlayWriter::copyHeader(const Type& type) {
  const std::string name = copyClass(type);
  put("\nclass $ : public virtual $ {\n public:\n  $();\n  ~$() override;\n", name,
      type.className(), name, name);
  std::string fields;
  for (const Part& part : parts(type)) {
    const std::string getter = "get" + part.attribute->name;
    put("  $ $() override;\n", part.value, getter);
    if (part.attribute->is("set")) {
      put("  void set$($ value) override;\n", part.attribute->name, part.value);
    }
    if (part.attribute->is("derived") || type.handCopy.contains(getter)) continue;
    const std::string held = part.overlay.empty() ? part.value : "xrchandle<" + part.overlay + ">";
    if (part.attribute->is("key")) {
      fields +=
          fill("  ndKeyField<$> $ = ndKeyField<$>(this);\n", held, part.attribute->name, held);
    } else {
      fields += fill("  $ $$;\n", held, part.attribute->name, unset(*part.attribute));
    }
  }
  if (schema_.hasKeys(type)) put("  void readKeys(ndKeys& keys) override;\n");
  put("\n$};\n", fields);
}

void OverlayWriter::overlayHeader(const Type& type) {
  const std::string name = type.className();
  put("\nclass $_m : public ndOverlay<$, $$> {\n public:\n  using ndOverlay::ndOverlay;\n", name,
      name, copyClass(type), type.is("empty") ? ", true" : "");
  if (type.kind == Type::unions) put("  xint getdiscr() override;\n");
  for (const Part& part : parts(type)) {
    put("  $ get$() override;\n", part.value, part.attribute->name);
    if (part.attribute->is("set")) {
      put("  void set$($ value) override;\n", part.attribute->name, part.value);
    }
  }
  if (schema_.hasKeys(type)) put("  void readKeys(ndKeys& keys) override;\n");
  put("\n private:\n  xrchandle<$> makeCopy($& from) const override;\n};\n", copyClass(type), name);
}

// ---- Source

std::string OverlayWriter::source() {
  put("// Made from the schema.\n#include \"neutral/schema/overlays.h\"\n\n");
  put("#include \"neutral/schema/copied.h\"\n");
  for (const SchemaFile& file : schema_.files) put("#include \"neutral/schema/$.h\"\n", file.name);
  for (const Type* type : types()) {
    put("\n// ---- $\n\n", type->name);
    if (!type->is("leaf")) copySource(*type);
    overlaySource(*type);
  }
  return std::move(out_);
}

void OverlayWriter::copySource(const Type& type) {
  const std::string name = copyClass(type);
  put("$::$() = default;\n$::~$() = default;\n", name, name, name, name);
  for (const Part& part : parts(type)) {
    const std::string& attribute = part.attribute->name;
    if (type.handCopy.contains("get" + attribute)) continue;
    std::string value = attribute;
    if (part.attribute->is("derived")) {
      value = "nd" + attribute + "(*this)";
    } else if (!part.overlay.empty()) {
      value = (part.attribute->is("direct") ? "ndDirect(" : "ndShown(") + attribute +
              (part.attribute->is("key") ? ".get())" : ")");
    }
    put("$ $::get$() { return $; }\n", part.value, name, attribute, value);
    if (part.attribute->is("set")) {
      put("void $::set$($ value) { $ = $; }\n", name, attribute, part.value, attribute,
          part.overlay.empty() ? "value" : "xnew<" + part.overlay + ">(value)");
    }
  }
  if (!schema_.hasKeys(type)) return;
  put("void $::readKeys(ndKeys& keys) {\n  keys.watch(*this);\n", name);
  for (const Part& part : parts(type)) {
    if (part.attribute->is("key")) put("  keys.add($.get());\n", part.attribute->name);
  }
  put("}\n");
}

void OverlayWriter::overlaySource(const Type& type) {
  const std::string name = type.className();
  if (type.kind == Type::unions) {
    put("xint $_m::getdiscr() { return read(&$::getdiscr); }\n", name, name);
  }
  for (const Part& part : parts(type)) {
    const std::string& attribute = part.attribute->name;
    if (!type.handOverlay.contains("get" + attribute)) {
      put("$ $_m::get$() { return read(&$::get$); }\n", part.value, name, attribute, part.owner,
          attribute);
    }
    if (part.attribute->is("set")) {
      put("void $_m::set$($ value) {\n", name, attribute, part.value);
      put("  if (const auto copy = getModified(); !copy.isNull()) copy->set$(value);\n}\n",
          attribute);
    }
  }
  if (schema_.hasKeys(type)) {
    put("void $_m::readKeys(ndKeys& keys) {\n  keys.watch(*this);\n  keys.add(getCurrent());\n}\n",
        name);
  }
  put("xrchandle<$> $_m::makeCopy($& from) const {\n  const auto copy = xnew<$>();\n",
      copyClass(type), name, name, copyClass(type));
  type.kind == Type::unions ? copyVariant(type) : copyAttributes(type);
  put("  return copy;\n}\n");
}

void OverlayWriter::copyAttributes(const Type& type) {
  for (const Part& part : parts(type)) {
    const std::string& attribute = part.attribute->name;
    if (part.attribute->is("derived") || type.handCopy.contains("get" + attribute)) continue;
    std::string value = "from.get" + attribute + "()";
    if (part.attribute->is("copied")) value = "ndCopied" + attribute + "(from)";
    if (!part.overlay.empty()) value = "xnew<" + part.overlay + ">(" + value + ")";
    put(type.is("leaf") ? "  copy->set$($);\n" : "  copy->$ = $;\n", attribute, value);
  }
}

// Copies the variant in use; the others stay unset. A union without one can't be copied.
void OverlayWriter::copyVariant(const Type& type) {
  put("  copy->setdiscr(from.getdiscr());\n  switch (from.getdiscr()) {\n");
  for (const Attribute& variant : type.attributes) {
    put("    case $: copy->$$(from.get$()); break;\n", std::to_string(variant.label),
        type.is("getters") ? "set" : "store", variant.name, variant.name);
  }
  put("    default: return nullptr;\n  }\n");
}

}  // namespace

std::string writeOverlayHeader(const Schema& schema) { return OverlayWriter(schema).header(); }
std::string writeOverlaySource(const Schema& schema) { return OverlayWriter(schema).source(); }
