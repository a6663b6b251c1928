// Export into other formats. Only PDF files are real; they list their options. Any other file just
// contains a text: the call that exported it, as trace.h shows calls, and for a drawing the name of
// the sheet. The key "beside" of a model file names more files that each export of the model
// writes.

#include <iterator>
#include <set>

#include "host/standin/drawings.h"
#include "host/standin/files.h"
#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "host/standin/symbols.h"
#include "host/standin/trace.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

// Answers export calls by writing a small text file in place of a real conversion. Most of the
// export functions pick an extension by format code, build a text with CALL and hand both to
// write, which turns the name into a path and also writes the files listed under "beside". The 3D
// calls go through write3D, which can add one file for each component. PDF export differs: options
// gather in a PdfOptions behind a handle from alloc until free, and the export lists them in the
// file.
struct Beside {
  std::vector<std::string> files;
};

// Besides choosing extensions for write3D, this table decides which formats the IsSupported
// functions below accept, so a new row changes both.
constexpr std::pair<int, const char*> kFormats3D[] = {{ZEM_3D_STEP, ".stp"},
                                                      {ZEM_3D_IGES, ".igs"},
                                                      {ZEM_3D_PARASOLID, ".x_t"},
                                                      {ZEM_3D_CATPART, ".CATPart"},
                                                      {ZEM_3D_CATPRODUCT, ".CATProduct"},
                                                      {ZEM_3D_CGR, ".cgr"},
                                                      {ZEM_3D_JT, ".jt"},
                                                      {ZEM_3D_DXF, ".dxf"},
                                                      {ZEM_3D_DWG, ".dwg"}};

constexpr std::pair<int, const char*> kFormats[] = {
    {ZEM_FILE_IGES_2D, ".igs"},       {ZEM_FILE_DXF, ".dxf"},          {ZEM_FILE_SLA_ASCII, ".stl"},
    {ZEM_FILE_SLA_BINARY, ".stl"},    {ZEM_FILE_CATIA_FACETS, ".cat"}, {ZEM_FILE_IGES_3D, ".igs"},
    {ZEM_FILE_STEP, ".stp"},          {ZEM_FILE_VDA, ".vda"},          {ZEM_FILE_CGM, ".cgm"},
    {ZEM_FILE_CATIA, ".ct"},          {ZEM_FILE_DWG, ".dwg"},          {ZEM_FILE_ACIS, ".sat"},
    {ZEM_FILE_CATIA_DIRECT, ".model"}};

// Returns null for a format that isn't in the table. Callers may pass that null straight on to
// write, which turns it into ZEM_TK_INVALID_TYPE.
template <size_t count>
const char* extensionFor(int format, const std::pair<int, const char*> (&formats)[count]) {
  for (const auto& [known, extension] : formats) {
    if (known == format) return extension;
  }
  return nullptr;
}

// The comparison ignores case, and another extension isn't replaced: with ".stp", "A.STP" stays as
// it is, while "a.igs" becomes "a.igs.stp".
std::string withExtension(const std::string& name, const std::string& extension) {
  return lowered(name).ends_with(lowered(extension)) ? name : name + extension;
}

ZemStatus write(ZemMdl model, const std::string& name, const char* extension,
                const std::string& call) {
  if (!extension) return ZEM_TK_INVALID_TYPE;
  const std::string path = placeOf(withExtension(name, extension));
  // Keeps the final slash, so that file names can be appended directly. Without a slash, rfind
  // gives npos, npos + 1 wraps to 0 and the directory is empty.
  const std::string directory = path.substr(0, path.rfind('/') + 1);
  ZemStatus status = writeFile(path, call);
  // The extra files land next to the main one with the same content. After the first failure
  // nothing more is written, and that status is returned.
  for (const std::string& file : modelOf(model)->record<Beside>().files) {
    if (status == ZEM_TK_NO_ERROR) status = writeFile(directory + file, call);
  }
  return status;
}

// Describes what a drawing shows at the moment: its file, the current sheet and the notes on it,
// such as "plan.drw NOTES". Returns "" for a model without sheets.
std::string currentSheet(ZemMdl handle) {
  const Drawing& drawing = modelOf(handle)->record<Drawing>();
  const Sheet* sheet = drawing.find(drawing.current);
  if (!sheet) return "";
  std::string text = modelOf(handle)->fileName() + " " + sheet->name;
  // Only the first piece of text in a note's first line is added, so notes "A" and "B" give
  // "plan.drw NOTES, A, B".
  for (const SymbolNote& note : drawingNotesOf(handle)) text += ", " + note.lines[0][0].text;
  return text;
}

// Collects the models of all components of an assembly, and of the components within them.
void collectParts(const Model& model, std::set<Model*>* parts) {
  for (const Feature& feature : model.features) {
    Model* part = feature.component ? feature.component->model : nullptr;
    // The set stops the recursion at a model that was already seen, so a part used ten times is
    // visited once.
    if (part && parts->insert(part).second) collectParts(*part, parts);
  }
}

ZemStatus write3D(ZemMdl model, int format, const char16_t* name, int configuration,
                  const std::string& call) {
  const std::string path = plat::ToUtf8(name);
  // Must come before write, so that a publication that is meant to fail leaves no file behind.
  if (path.starts_with("hdws:") && publishingFails()) return ZEM_TK_CHECK_LAST_ERROR;
  const char* extension = extensionFor(format, kFormats3D);
  const ZemStatus status = write(model, path, extension, call);
  // Past this point the extension can't be null, because write would have refused it. The loop
  // below relies on that.
  if (status != ZEM_TK_NO_ERROR || configuration != ZEM_ASSEMBLY_MULTIPLE) return status;
  std::set<Model*> parts;
  collectParts(*modelOf(model), &parts);
  // The name is still as the caller gave it, so either kind of slash can end the folder. placeOf
  // is applied later, to each part's name.
  const std::string directory = path.substr(0, path.find_last_of("/\\") + 1);
  for (Model* part : parts) {
    // Calls writeFile directly, so the "beside" files of the parts aren't written. The first
    // failure ends the export, but parts already written remain.
    if (ZemStatus failed = writeFile(placeOf(directory + part->name + extension), call))
      return failed;
  }
  return ZEM_TK_NO_ERROR;
}

struct PdfOptions {
  int count;
  struct {
    // Only the pointer is kept, so the text must outlive the options. The callers pass string
    // literals.
    const char* kind;
    int property, value;
  } list[64];
};

ZemStatus addOption(ZemPDFoptions handle, const char* kind, int property, int value) {
  auto* options = reinterpret_cast<PdfOptions*>(handle);
  // A 65th option is refused and the list stays as it was.
  if (options->count == static_cast<int>(std::size(options->list))) return ZEM_TK_GENERAL_ERROR;
  options->list[options->count++] = {kind, property, value};
  return ZEM_TK_NO_ERROR;
}

// The handle leads to a mere 0, since the functions that take it ignore its content. It exists to
// be given back through unmake.
template <class Handle>
ZemStatus make(Handle* handle) {
  *handle = reinterpret_cast<Handle>(handOutOne(0));
  return ZEM_TK_NO_ERROR;
}

template <class Handle>
ZemStatus unmake(Handle handle) {
  giveBack(handle);
  return ZEM_TK_NO_ERROR;
}

}  // namespace

void host::readBeside(JsonObject& json, Model* model) {
  // Without the key the list is empty, and write makes just the main file.
  model->record<Beside>().files = json.get("beside", std::vector<std::string>());
}

namespace serve {

// Needs the function's name itself, since # turns it into the text that is recorded, and at least
// one argument after it.
#define CALL(function, ...) trace::describe(#function, __VA_ARGS__)

int ZemOutputFileMdlnameWrite(ZemMdl model, const char16_t* name, int format, const void*,
                              const int* argument2, const int* argument3, const void*) {
  std::string text = currentSheet(model);
  if (text.empty()) {
    text = CALL(ZemOutputFileMdlnameWrite, model, name, format);
  } else if (argument2 && argument3) {
    text += " " + std::to_string(*argument2) + " " + std::to_string(*argument3);
  }
  return write(model, plat::ToUtf8(name), extensionFor(format, kFormats), text);
}

// Records the call even though a drawing is exported, without the sheet's name.
int Zem2dExport(int format, const char16_t* name, ZemMdl drawing, const void*) {
  return write(drawing, plat::ToUtf8(name), extensionFor(format, kFormats),
               CALL(Zem2dExport, format, name, drawing));
}

// The caller chooses only the folder. The file is named after the model: "out" and a model "bolt"
// give "out/bolt.wrl".
int ZemExportVRML(const char16_t*, ZemMdl model, const char16_t*, const char16_t* directory) {
  return write(model, plat::ToUtf8(directory) + "/" + modelOf(model)->name, ".wrl",
               CALL(ZemExportVRML, model, directory));
}

int ZemEcadExport(ZemMdl model, const char16_t* name) {
  return write(model, plat::ToUtf8(name), ".idx", CALL(ZemEcadExport, model, name));
}

int ZemIntfSliceFileWithOptionsMdlnameExport(ZemMdl model, const char16_t* name, int format,
                                             const double* quality, int flags, const void*,
                                             const void*) {
  // Reads three numbers from quality, so the caller must supply at least that many.
  return write(model, plat::ToUtf8(name), extensionFor(format, kFormats),
               CALL(ZemIntfSliceFileWithOptionsMdlnameExport, model, name, format, quality[0],
                    quality[1], quality[2], flags));
}

int ZemIntf3DFileWrite(ZemMdl model, int format, const char16_t* name, int configuration,
                       const void*, ZemOutputBrepRepresentation, ZemOutputInclusion, const void*) {
  return write3D(model, format, name, configuration,
                 CALL(ZemIntf3DFileWrite, model, format, name, configuration));
}

int ZemIntf3DFileWriteWithDefaultProfile(ZemMdl model, int format, const char16_t* name) {
  // The flat configuration makes write3D stop after the main file, without files for the
  // components.
  return write3D(model, format, name, ZEM_ASSEMBLY_FLAT,
                 CALL(ZemIntf3DFileWriteWithDefaultProfile, model, format, name));
}

int ZemOutputAssemblyConfigurationIsSupported(int format, int configuration, int* flag) {
  // Relies on the order of the configuration constants: any above ZEM_ASSEMBLY_MULTIPLE counts as
  // unsupported, as does every configuration of an unknown format.
  return answer(extensionFor(format, kFormats3D) && configuration <= ZEM_ASSEMBLY_MULTIPLE, flag);
}

int ZemOutputBrepRepresentationAlloc(ZemOutputBrepRepresentation* representation) {
  return make(representation);
}
// Accepts any flags and drops them, so they never show up in an exported file.
int ZemOutputBrepRepresentationFlagsSet(ZemOutputBrepRepresentation, int, int, int, int) {
  return ZEM_TK_NO_ERROR;
}
int ZemOutputBrepRepresentationIsSupported(int format, ZemOutputBrepRepresentation, int* flag) {
  return answer(extensionFor(format, kFormats3D) != nullptr, flag);
}
int ZemOutputBrepRepresentationFree(ZemOutputBrepRepresentation representation) {
  return unmake(representation);
}

int ZemOutputInclusionAlloc(ZemOutputInclusion* inclusion) { return make(inclusion); }
int ZemOutputInclusionFlagsSet(ZemOutputInclusion, int, int, int) { return ZEM_TK_NO_ERROR; }
int ZemOutputInclusionWithOptionsSet(ZemOutputInclusion, const double*, int) {
  return ZEM_TK_NO_ERROR;
}
int ZemOutputInclusionFree(ZemOutputInclusion inclusion) { return unmake(inclusion); }

// The empty braces set count to 0, which addOption needs to find the first free place.
int ZemPDFoptionsAlloc(ZemPDFoptions* options) {
  *options = reinterpret_cast<ZemPDFoptions>(handOutOne(PdfOptions{}));
  return ZEM_TK_NO_ERROR;
}

int ZemPDFoptionsIntpropertySet(ZemPDFoptions options, int property, int value) {
  return addOption(options, "number", property, value);
}

int ZemPDFoptionsBoolpropertySet(ZemPDFoptions options, int property, int value) {
  return addOption(options, "flag", property, value);
}

int ZemPDFoptionsFree(ZemPDFoptions options) { return unmake(options); }

// Only reads the options, so the caller can use them for another export and still has to free
// them.
int ZemPDFExport(ZemMdl model, const char16_t* path, ZemPDFoptions options) {
  std::string comment;
  const auto* given = reinterpret_cast<const PdfOptions*>(options);
  for (int i = 0; i < given->count; i++) {
    const auto& [kind, property, value] = given->list[i];
    // Options appear in the order they were set, and one set twice is listed twice. Setting number
    // property 5 to 2 gives the line "% number 5 = 2".
    comment += std::string("% ") + kind + " " + std::to_string(property) + " = " +
               std::to_string(value) + "\n";
  }
  return write(model, plat::ToUtf8(path), ".pdf", pdfOf(modelOf(model), comment));
}

}  // namespace serve
