// Drawings, documents, pictures and other files that are attached to a component.
#include <climits>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/file.h"
#include "writers/kss/context.h"

namespace kss {
namespace {

// Versions of the viewer, as the job's setting "outputKStel" gives them: the first one that knows
// drawing sheets and circuit boards, and the first one that knows schematics.
constexpr int32_t kSheets = 911, kSchematics = 1500;

// Indexed directly by a viewable's kind, so the order of the entries matters and a new kind goes
// at the position equal to its value. Entry 0 only fills the place of kind 0, which isWritten
// rejects.
constexpr Tag kSources[] = {{0x00, nullptr},
                            kDrawingSource,
                            {0x25, "document_source"},
                            {0x26, "image_source"},
                            {0x27, "data_source"},
                            {0x28, "ole_source"},
                            {0x39, "ecad_source"},
                            {0x32, "illustration_source"},
                            {0x33, "model_thumbnail"},
                            {0x3b, "illustration3d_source"},
                            {0x3d, "illustrationschematic"}};

// If the job has no such setting, the result is INT_MAX, so each comparison with a viewer version
// succeeds and nothing is held back.
int32_t viewerOf(const Context& context) {
  return drcpFileGetInteger(context.file->recipe->adapter, "outputKStel", INT_MAX);
}

// The bounds on the kind also protect the lookup in kSources, so writeSource may only be called
// for viewables that pass here. With viewer 1499 a schematic is skipped, with 1500 it is written.
bool isWritten(const dvfViewable* viewable, int32_t viewer) {
  return viewable->fileName && viewable->kind != 0 && viewable->kind < std::size(kSources) &&
         (viewable->kind < DVF_VIEWABLE_SCHEMATIC || viewer >= kSchematics);
}

// A null value leaves the attribute out altogether, so callers can pass optional names unchecked.
void addName(Element* element, uint32_t mask, const char* name, const char* value) {
  if (value) element->text(mask, name, system(value));
}

bool writeFile(Context* context, const dvfViewableFile* file) {
  Element element(&context->output, kAdditionalFile);
  element.text(0, "file_name", dapi(file->fileName));
  if (file->relativePath) element.text(1, "relative_path", dapi(file->relativePath));
  if (file->alternativeName) element.text(2, "alternative_name", dapi(file->alternativeName));
  if (element.write()) return true;
  dpgError(11196, 1, "Failed to write additional file [%s]\n", file->fileName);
  return false;
}

// Modes before MODE_V3D and viewables without a list count as success with nothing written.
// Entries without a file name are skipped, so the enclosing element can end up empty.
bool writeFiles(Context* context, const dvfAssembly* node, const dvfViewable* viewable) {
  if (context->mode < MODE_V3D || !viewable->files) return true;
  // Passing true leaves the element open for the files nested in it; end() below closes it, and is
  // reached only if each file was written.
  bool good = Element(&context->output, kAdditionalFiles).write(true);
  for (const dvfViewableFile* file = viewable->files; file && good; file = file->next) {
    if (file->fileName) good = writeFile(context, file);
  }
  if (good && end(&context->output, kAdditionalFiles)) return true;
  dpgError(11196, 1, "Failed to write component [%s] additional files info\n", node->name);
  return false;
}

bool writeSheet(Context* context, const dvfSheet* sheet) {
  Element element(&context->output, kDrawingSheet);
  if (sheet->paperSize != 0) element.integer(1, "paper_type", sheet->paperSize);
  if (sheet->paperSize == 1) {  // 1 stands for any size, which is written too
    const float size[2] = {sheet->width, sheet->height};
    element.integer(0, "paper_unit", sheet->unit);
    element.floats(0, "paper_size", size);
  }
  if (sheet->orientation != 0) element.integer(2, "type", sheet->orientation);
  addName(&element, 4, "name", sheet->name);
  if (element.write()) return true;
  dpgError(11196, 1, "Failed to write drawing sheet\n");
  return false;
}

// The meaning of a mask depends on the kind: 4 goes with "ecad_type" for a circuit board, with a
// mark for a drawing and with "thumbnail" in the last branch. Drawings and boards take that last
// branch too when the viewer is older than kSheets, for example 910.
bool writeSource(Context* context, const dvfViewable* viewable, int32_t viewer) {
  const Tag& tag = kSources[viewable->kind];
  Element element(&context->output, tag);
  element.text(0, "file_name", dapi(reference(*context, viewable->fileName).c_str()));
  // Thumbnails return early because they carry just a file name and an index, and their mask 1
  // belongs to the index instead of the name.
  if (viewable->kind == DVF_VIEWABLE_THUMBNAIL) {
    if (viewable->index != 0) element.integer(1, "index", viewable->index);
    return element.write();
  }
  addName(&element, 1, "name", viewable->name);
  if (viewable->type != 0) element.integer(2, "type", viewable->type);
  if (viewer >= kSheets && viewable->kind == DVF_VIEWABLE_ECAD) {
    if (viewable->ecad && viewable->ecad->type != 0) {
      element.integer(4, "ecad_type", viewable->ecad->type);
    }
  } else if (viewer >= kSheets && viewable->kind == DVF_VIEWABLE_DRAWING) {
    if (dvfViewableGetNotFirst(viewable)) element.mark(4);
    if (dvfViewableGetNotLast(viewable)) element.mark(8);
    const dvfSheet* sheet = dvfViewableFirstSheet(viewable);
    // Without sheets the element is closed at once. Otherwise it stays open around them and needs
    // the matching end() with the same tag.
    if (!sheet) return element.write();
    bool good = element.write(true);
    for (; sheet && good; sheet = sheet->next) good = writeSheet(context, sheet);
    return good && end(&context->output, tag);
  } else {
    addName(&element, 4, "thumbnail", viewable->thumbnailName);
    addName(&element, 8, "original_name", viewable->originalName);
  }
  return element.write();
}

// The caller must make sure that `language` is not null. The first entry of the list describes the
// viewable itself and the second, if there is one, its source; later entries are not used.
bool writeLanguages(Context* context, const dvfViewable* viewable) {
  const dvfLanguageInfo* own = viewable->language;
  const dvfLanguageInfo* source = own->next;
  Element element(&context->output, kLanguages);
  element.text(8, "file_source", dapi(reference(*context, viewable->fileName).c_str()));
  element.text(0, "language_code", dapi(own->code));
  element.text(0, "language_xliff_file", dapi(own->xliffFile));
  element.text(0, "publish_name", dapi(own->publishName));
  element.text(0, "src_language_code", dapi(source ? source->code : nullptr));
  element.text(0, "src_language_xliff_file", dapi(source ? source->xliffFile : nullptr));
  element.text(0, "src_publish_name", dapi(source ? source->publishName : nullptr));
  if (element.write()) return true;
  dpgError(11196, 1, "Failed to write lang info for viewable[%s]\n", viewable->fileName);
  return false;
}

}  // namespace

// True as soon as the list has an entry, even if writeViewables then skips all of them.
bool hasViewables(const dvfAssembly* node) { return dvfAssemblyDetailsGet(node).viewables; }

// Stops at the first failure and returns false, after adding the name of the component or viewable
// to the errors.
bool writeViewables(Context* context, const dvfAssembly* node) {
  const dvfViewable* first = dvfAssemblyDetailsGet(node).viewables;
  if (!first) return true;
  const int32_t viewer = viewerOf(*context);
  for (const dvfViewable* viewable = first; viewable; viewable = viewable->next) {
    if (!isWritten(viewable, viewer)) continue;
    // The additional files have to come before the source element of the same viewable.
    if (!writeFiles(context, node, viewable)) return false;
    if (writeSource(context, viewable, viewer)) continue;
    dpgError(11196, 1, "Failed to write component [%s] viewable\n", node->name);
    return false;
  }
  if (context->mode < MODE_V3D) return true;
  // A second pass puts the language elements after all sources. It asks only for a file name and a
  // language, so the kind and the viewer's version play no part here.
  for (const dvfViewable* viewable = first; viewable; viewable = viewable->next) {
    if (!viewable->fileName || !viewable->language || writeLanguages(context, viewable)) continue;
    dpgError(11196, 1, "Failed to write viewable [%s] lang info\n", viewable->fileName);
    return false;
  }
  return true;
}

}  // namespace kss
