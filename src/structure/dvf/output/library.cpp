/*
 * Builds the part of the node tree that holds definitions, and connects other nodes to it through
 * `instanceOf`. A source record leads to its library node, and the definition is the child of that
 * library with the same record. While there is no such child, the library itself can stand in, and
 * createDefinition() later redirects the nodes that used it. The remaining functions find or
 * create nodes along a path, give them icons and update references in whole subtrees.
 */
#include "structure/dvf/output/library.h"

#include <cstring>
#include <string>
#include <vector>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/source.h"

namespace {

dvfAssembly* createChild(dvfAssembly* node, const char* name) {
  dvfAssembly* child = dvfAssemblyCreate();
  dvfAssemblySetName(child, name);
  dvfAssemblyAddChild(node, child);
  return child;
}

dvfAssembly* createLibrary(dvfFile* file, dvfSource* source) {
  dvfAssembly* library = dvfAssemblyCreate();
  dvfAssemblySetName(library, dvfLibraryName(source).c_str());
  dvfFileLibraryPush(file, library);
  dvfAssemblySetSource(library, source);
  return library;
}

// Compares the records themselves, not names, and looks only at direct children.
dvfAssembly* findDefinition(const dvfAssembly* library, const dvfSource* source) {
  for (dvfAssembly* child = library->firstChild; child; child = child->nextSibling) {
    if (child->source == source) return child;
  }
  return nullptr;
}

dvfAssembly* createDefinition(dvfFile* file, dvfAssembly* library, dvfSource* source) {
  dpgOwned<char> name(dvfSourceDisplayName(source));
  dvfAssembly* definition = dvfAssemblyCreate();
  dvfAssemblySetName(definition, name.get());
  dvfAssemblySetSource(definition, source);
  dvfAssemblyAddChild(library, definition);

  // Until now the model had no definition. So nodes that use the model are instances of `library`,
  // the parent of the new definition. Make them instances of the definition itself.
  if (library->flags & DVF_ASSEMBLY_REFERENCED) {
    // Instances can be below other definitions as well as in the product's own tree, so both are
    // searched. The flag spares this walk when nobody refers to the library.
    dvfAssemblyReplaceInstance(file->libraries, library, definition);
    dvfAssemblyReplaceInstance(file->top, library, definition);
    library->flags &= ~DVF_ASSEMBLY_REFERENCED;
  }
  return definition;
}

}  // namespace

// The order of calls for a model is free. If the first call has another kind than
// DVF_SOURCE_MODEL, its node becomes an instance of the library, which gets
// DVF_ASSEMBLY_REFERENCED. A later call with DVF_SOURCE_MODEL creates the definition and moves
// that node to it. From then on findDefinition() returns this definition for each kind.
dvfAssembly* dvfAssemblyReferenceLibrary(dvfFile* file, dvfAssembly* node, int32_t kind,
                                         const char* path, const char* workspace, const char* part,
                                         const char* form, const char* outputName) {
  dvfSource* source = dvfFileAddSource(file, kind, path, workspace, part, form, outputName);
  if (source->kind == DVF_SOURCE_SELF) {
    if (!node) return nullptr;
    dvfAssemblySetSource(node, source);
    // A name that the node already has is kept.
    if (!node->name) {
      dpgOwned<char> name(dvfSourceDisplayName(source));
      dvfAssemblySetName(node, name.get());
    }
    return node;
  }

  dvfAssembly* library = source->library ? source->library : createLibrary(file, source);
  dvfAssembly* definition = findDefinition(library, source);
  if (!definition) {
    definition = kind == DVF_SOURCE_MODEL ? createDefinition(file, library, source) : library;
  }
  if (node) {
    node->instanceOf = definition;  // without counting it: see refCount
    dvfAssemblyKeepForMerge(node);
    if (definition == library) library->flags |= DVF_ASSEMBLY_REFERENCED;
  }
  return definition;
}

std::string dvfLibraryName(const dvfSource* model) {
  // Without a path the output name serves instead, and without both the result is just "lib_".
  const char* path = model->path ? model->path : model->outputName;
  const dpgOwned<char> base(dpgStringSystemToDapiDup(path ? dpgFileNameSkipPath(path) : ""));
  return std::string("lib_") + base.get();
}

std::string dvfDefinitionName(const dvfAssembly* definition) {
  const std::string name = dpgEmptyIfNull(definition->name);
  const bool isLibrary = (definition->flags & DVF_ASSEMBLY_LIBRARY) && definition->source;
  // A library node has another name than usual if the converter has named the component itself.
  if (!isLibrary || name != dvfLibraryName(definition->source)) return name;
  return dpgOwned<char>(dvfSourceDisplayName(definition->source)).get();
}

// `node` needs a name if `variant` is null, since the new library is named after it. Neither new
// node gets a source record here, which keeps them out of the search by record. Pass the returned
// node in again to let further occurrences share the variant.
dvfAssembly* dvfAssemblyReferenceVariant(dvfFile* file, dvfAssembly* node, dvfAssembly* variant) {
  if (!variant) {
    dvfAssembly* library = dvfAssemblyCreate();
    dvfAssemblySetName(library, (std::string("lib_") + node->name).c_str());
    dvfFileLibraryPush(file, library);
    variant = dvfAssemblyCreate();
    dvfAssemblyAddChild(library, variant);
  }
  node->instanceOf = variant;  // without counting it: see refCount
  dvfAssemblyKeepForMerge(node);
  return variant;
}

dvfAssembly* dvfAssemblyFindOrCreatePath(dvfAssembly* node, const char* path) {
  while (path && *path) {
    const std::string name(path, strcspn(path, "/"));
    path += name.size();
    if (*path) path++;
    // Skips empty parts, so "a//b/" leads to the same node as "a/b". A null or empty path gives
    // `node` itself.
    if (name.empty()) continue;

    dvfAssembly* child = dvfAssemblyFindChild(node, name);
    node = child ? child : createChild(node, name.c_str());
  }
  return node;
}

// Adds the new node even though its parent already has a child of this name. `node` must have a
// parent.
dvfAssembly* dvfAssemblyCreateNamesake(const dvfAssembly* node) {
  dvfAssembly* namesake = createChild(node->parent, node->name);
  namesake->iconCode = node->iconCode;
  return namesake;
}

// `start` must be `end` or lie above it, since both loops climb the parents until they meet it.
// The first loop finds the index of the lowest level: with three nodes below `start`, `depth`
// begins at 2 for `end` and is 0 for the child of `start`. With two attributes, `end` then gets
// icon 0.
void dvfAssemblySetLevelIcons(const dvfFile* file, const dvfAssembly* start, dvfAssembly* end) {
  int32_t depth = -1;
  for (dvfAssembly* level = end; level != start; level = level->parent) depth++;
  for (dvfAssembly* level = end; level != start; level = level->parent) {
    // Components are sorted by attributes, such as material and vendor. Each node from `start` down
    // to `end` stands for the value of one attribute. A value with a '/' gives several nodes, so
    // there can be more nodes than attributes. The additional ones have no icon.
    const int32_t icon = depth < file->attributeCount ? file->levelIcons[depth] : 0;
    level->iconCode = static_cast<uint8_t>(icon);
    depth--;
  }
}

dvfAssembly* dvfAssemblyCreateLevelPath(dvfFile* file, dvfAssembly* node) {
  // This call must come before dvfAssemblySetLevelIcons(), which uses the icons that it finds.
  dpgOwned<char> path(dvfFileAttrListPath(file, DVF_ATTRIBUTES_LEVEL));
  if (!*path) return node;

  const char* mapped = drcpFileSplitName(file->recipe, path.get());
  // When the recipe maps the path to another one, its nodes no longer need to match the attributes
  // one by one, so they get no level icons.
  if (dpgStrcmp(mapped, path.get()) != 0) return dvfAssemblyFindOrCreatePath(node, mapped);

  dvfAssembly* end = dvfAssemblyFindOrCreatePath(node, path.get());
  dvfAssemblySetLevelIcons(file, node, end);
  return end;
}

// The loop takes the siblings and the recursion the children, so a null `subtree` simply ends it.
// Only the pointers change; no counts are adjusted.
void dvfAssemblyReplaceInstance(dvfAssembly* subtree, const dvfAssembly* from, dvfAssembly* to) {
  for (dvfAssembly* node = subtree; node; node = node->nextSibling) {
    if (node->instanceOf == from) node->instanceOf = to;
    dvfAssemblyReplaceInstance(node->firstChild, from, to);
  }
}

void dvfAssemblyFixSourceReferences(dvfAssembly* subtree) {
  for (dvfAssembly* node = subtree; node; node = node->nextSibling) {
    if (node->source) {
      dpgMonitor(dvfModule, DVF_MONITOR_CHECKS, "Fix-up source reference %x %x to %x\n",
                 dvfTag(node), dvfTag(node->source), dvfTag(node->source->forward));
      // Takes `forward` without a test and follows it one step only. So it must be set for each
      // record that a node refers to, and lead directly to the one that is left.
      dvfAssemblySetSource(node, node->source->forward);
    }
    dvfAssemblyFixSourceReferences(node->firstChild);
  }
}

// `target` needs room for the whole source with its final zero. Each character is read before its
// place is written, which is why both may be the same buffer. A null source gives an empty text.
void dvfNameFlattenPath(char* target, const char* source) {
  if (!source) source = "";
  while ((*target = *source++)) {
    if (*target == '/' || *target == '\\') *target = '_';
    target++;
  }
}
