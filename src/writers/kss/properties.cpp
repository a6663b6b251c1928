// Writes the properties sections: the attributes of components and of their instances.
//
// An element refers to a component, or to an instance within the component, by the difference from
// the previous number.
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/source.h"
#include "writers/kss/context.h"

namespace kss {
namespace {

constexpr uint32_t kCarriedFlag = 32;  // this flag of an attribute is stored in the binary form

const char* nameOf(const Context* context) { return context->outputName.c_str(); }

bool writeReference(Context* context, const Tag& tag, int32_t offset) {
  Element element(&context->output, tag);
  if (offset != 1) element.integer(1, "index_offset", offset);
  return element.write(true);
}

// Writes the elements that say to which component and instance the next properties belong; -1
// stands for none. Elements of the previous component or instance are closed first. Returns false
// after reporting an error.
bool setReference(Context* context, int32_t component, int32_t instance) {
  Output* output = &context->output;
  if (component != context->currentComponent) {
    if ((context->currentInstance >= 0 && !end(output, kPropertyInstanceRef)) ||
        (context->currentComponent >= 0 && !end(output, kPropertyComponentRef))) {
      dpgError(1, 1, "Failed to write end of component properties to file [%s]\n", nameOf(context));
      return false;
    }
    if (component >= 0 &&
        !writeReference(context, kPropertyComponentRef, component - context->currentComponent)) {
      dpgError(1, 1, "Failed to write start of component properties to file [%s]\n",
               nameOf(context));
      return false;
    }
    context->currentComponent = component;
    context->currentInstance = -1;
    if (component < 0) return true;
  }
  if (instance == context->currentInstance) return true;
  if (context->currentInstance >= 0 && !end(output, kPropertyInstanceRef)) {
    dpgError(1, 1, "Failed to write end of instance properties to file [%s]\n", nameOf(context));
    return false;
  }
  if (!writeReference(context, kPropertyInstanceRef, instance - context->currentInstance)) {
    dpgError(1, 1, "Failed to write start of instance properties to file [%s]\n", nameOf(context));
    return false;
  }
  context->currentInstance = instance;
  return true;
}

// Writes a single property, which is an attribute of a component. `name` and `value` are UTF-8.
// `flags` are the attribute's flags, of which one is stored in the file. Returns false after
// reporting an error.
bool writeProperty(Context* context, const char* name, const char* value, uint32_t flags) {
  Element element(&context->output, kProperty);
  if (context->mode >= MODE_V3) element.mark(flags & kCarriedFlag);
  element.symbolText(0, "name", name);
  element.symbolText(0, "value", value);
  if (element.write()) return true;
  dpgError(1, 1, "Failed to write component property to file [%s]\n", nameOf(context));
  return false;
}

bool writeAttributes(Context* context, const Properties& properties) {
  for (int32_t i = 0; i < properties.attributes->count; i++) {
    const dpgAttrEntry* entry = properties.attributes->entries[i];
    if (!*entry->key->name || entry->count == 0) continue;
    if (!setReference(context, properties.component, properties.instance) ||
        !writeProperty(context, dpgStringSystemToUtf8(entry->key->name),
                       dpgStringSystemToUtf8(entry->values[entry->count - 1]), entry->flags)) {
      return false;
    }
  }
  return true;
}

bool writeGenerated(Context* context, const dvfAssembly* node) {
  const bool adapter = wantsAdapterProperties(*context, node);
  const bool source = wantsSourceProperties(node);
  if (!adapter && !source) return true;
  if (!setReference(context, node->index, -1)) return false;
  if (adapter && (!writeProperty(context, "Adapter_name", dpgProgramNameGet(), 0) ||
                  !writeProperty(context, "Adapter_version", DPG_VERSION, 0) ||
                  !writeProperty(context, "Adapter_platform", "x64_windows", 0))) {
    return false;
  }
  if (!source) return true;
  const char* file = dpgFileNameSkipPath(node->source->path);
  const char* part = node->source->part;
  const char* form = node->source->form;
  return writeProperty(context, "Source_file_name", dpgStringDapiToUtf8(file), 0) &&
         (!part || writeProperty(context, "Source_part_name", dpgStringDapiToUtf8(part), 0)) &&
         (!form || writeProperty(context, "Source_form_name", dpgStringDapiToUtf8(form), 0));
}

// Adds the properties of a component to the section of the file for one attribute group. `key`
// identifies that section. It doesn't exist if none of the group's attributes has a name and a
// value; then this function does nothing.
void add(Context* context, const PropertiesKey& key, const Properties& properties) {
  if (properties.attributes && properties.attributes->count == 0) return;
  const auto section = context->properties.find(key);
  if (section != context->properties.end()) section->second.push_back(properties);
}

void addGroups(Context* context, const dvfAssembly* node, int32_t component, int32_t instance) {
  for (const dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
    add(context, keyOf(*context, group), {component, instance, &group->attributes, node});
  }
}

void sortSubtree(Context* context, const dvfAssembly* node) {
  const dvfAssembly* first = isCollapsed(node) ? nullptr : node->firstChild;
  for (const dvfAssembly* child = first; child; child = child->nextSibling) {
    if (isComponent(child)) sortSubtree(context, child);
  }
  if (isLibrary(node)) return;
  add(context, std::nullopt, {node->index, -1, &node->attributes, node});
  add(context, std::nullopt, {node->index, -1, nullptr, node});
  addGroups(context, node, node->index, -1);

  int32_t number = -1;  // number of the instance within the component
  for (const dvfAssembly* child = first; child; child = child->nextSibling) {
    if (isExcluded(child)) continue;
    number++;
    if (!child->instanceOf) continue;
    add(context, std::nullopt, {node->index, number, &child->attributes, child});
    addGroups(context, child, node->index, number);
  }
}

}  // namespace

void sortProperties(Context* context) {
  for (const dvfAssembly* node = context->file->libraries; node; node = node->nextSibling) {
    sortSubtree(context, node);
  }
}

bool writeProperties(Context* context, const PropertiesKey& key) {
  const char* description = key ? key->c_str() : "info";
  if (!startSection(context)) {
    dpgError(1, 1, "Failed to start writing of [%s] %s properties section\n", nameOf(context),
             description);
    return false;
  }
  if (!Element(&context->output, kProperties).write(true)) {
    dpgError(1, 1, "Failed to write start of [%s] %s properties section\n", nameOf(context),
             description);
    return false;
  }
  context->currentComponent = -1;
  context->currentInstance = -1;
  for (const Properties& properties : context->properties.at(key)) {
    const bool good = properties.attributes ? writeAttributes(context, properties)
                                            : writeGenerated(context, properties.node);
    if (!good) return false;
  }
  if (!setReference(context, -1, -1)) return false;
  if (end(&context->output, kProperties)) return true;
  dpgError(1, 1, "Failed to write end of [%s] %s properties section\n", nameOf(context),
           description);
  return false;
}

}  // namespace kss
