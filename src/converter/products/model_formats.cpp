// Exports of parts and assemblies. The options of the request say what the file contains and how
// fine the shapes are.
#include <algorithm>
#include <cstdlib>
#include <string>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/drawings/pdf.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/products/format.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/protocol.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "platform/plat/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"

namespace {

constexpr int kModelFormatError = 56328;
// Counted in 16-bit units of the converted name, as passed to the host.
constexpr size_t kLongestName = 259;

// Flags that are passed to the host for an export. The first three concern the limits for the
// fineness of triangles, such as their distance from the surface: for each flag that is set, the
// host itself chooses the limit. The last two select what else is written.
enum QualityFlag : int {
  QUALITY_CHORD_HEIGHT = 0x8,
  QUALITY_ANGLE_CONTROL = 0x10,
  QUALITY_STEP_SIZE = 0x40,
  QUALITY_QUILTS_AS_SURFACES = 0x100,
  QUALITY_ANNOTATIONS = 0x200,
};

// What the request asks for, filled by readOptions. With no options at all, the three limit flags
// are set (0x8 + 0x10 + 0x40 = 0x58) and the host chooses every limit.
struct Options {
  bool wireframe = false, surfaces = false, solids = false, quilts = false;
  bool datums = false, facets = false;
  int configuration = ZEM_ASSEMBLY_FLAT;
  bool severalFiles = false;
  // Becomes the host's setting out3d_jt_structure in export3D, and is used for JT only.
  std::string jtStructure = "monolithic";
  bool isBinary = false;
  double quality[3] = {};  // chord height, angle control, step size
  int qualityFlags = QUALITY_CHORD_HEIGHT | QUALITY_ANGLE_CONTROL | QUALITY_STEP_SIZE;
  // Set when an option was ignored. The export goes on, and the server is told once, after it.
  bool hasInvalid = false;
};

bool isJt(const dtarnFormat& format) { return format.model == ZEM_3D_JT; }
// Goes by the name because the table has no host number for STL, only the value that PDF and IDX
// have too.
bool isStl(const dtarnFormat& format) { return std::string(format.name) == "STL"; }

// ---- Reading the options

bool readQuality(const std::string& name, const std::string& value, Options* options) {
  constexpr struct {
    const char* name;
    int flag;
  } values[] = {{"chordheight", QUALITY_CHORD_HEIGHT},
                {"anglecontrol", QUALITY_ANGLE_CONTROL},
                {"stepsize", QUALITY_STEP_SIZE}};
  constexpr size_t kLongest = 31;
  // The index serves both arrays, so the order of `values` must match the order in
  // Options::quality.
  for (size_t i = 0; i < std::size(values); i++) {
    if (name != values[i].name) continue;
    if (value.size() > kLongest) return false;
    options->quality[i] = atof(value.c_str());
    // Clearing the bit makes the host use the given number instead of its own choice. If only
    // "stepsize" is given, 0x58 becomes 0x18, and the other two limits stay with the host.
    options->qualityFlags &= ~values[i].flag;
    return true;
  }
  return false;
}

// Some formats can't store quilts (sets of faces without a solid). Newer releases of the host then
// write the quilts as surfaces. Returns whether this host does so.
bool hostWritesQuiltsAsSurfaces() {
  int32_t release = 0, dateCode = 0;
  // Release 31 qualifies from date code 40 on and release 33 with any date code, but release 32
  // doesn't. If the release can't be read, the answer is no.
  return dtarnReleaseGet(&release, &dateCode) == 1 &&
         (release >= 33 || (release == 31 && dateCode >= 40));
}

// The value is a list such as "solids|quilts". Words that aren't known here are skipped without a
// warning.
void readGeometry(const dtarnFormat& format, const std::string& value, Options* options) {
  const bool hasQuilts = format.model == ZEM_3D_IGES || format.model == ZEM_3D_STEP;
  for (const std::string& word : plat::Split(value, '|')) {
    if (word == "solids") options->solids = true;
    if (word == "surfaces") options->surfaces = true;
    if (word == "wireframe") options->wireframe = true;
    if (word == "datums") options->datums = true;
    if (word == "facets") options->facets = true;
    if (word != "quilts") continue;
    // IGES and STEP take quilts directly. For other formats, a newer host gets the flag to write
    // them as surfaces. An older host is still asked for quilts, and makeRepresentation falls back
    // to the defaults if it doesn't support them.
    if (!hasQuilts && hostWritesQuiltsAsSurfaces()) {
      options->qualityFlags |= QUALITY_QUILTS_AS_SURFACES;
    } else {
      options->quilts = true;
    }
  }
}

// Sets the three fields together, because readConfiguration can have changed all of them before it
// has to go back. JT gets ZEM_ASSEMBLY_MULTIPLE even by default, where `severalFiles` is false and
// the structure is "monolithic".
void setDefaultConfiguration(const dtarnFormat& format, Options* options) {
  options->severalFiles = false;
  options->jtStructure = "monolithic";
  options->configuration = isJt(format)                  ? ZEM_ASSEMBLY_MULTIPLE
                           : format.model == ZEM_3D_STEP ? ZEM_ASSEMBLY_SINGLE
                                                         : ZEM_ASSEMBLY_FLAT;
}

void readConfiguration(const dtarnFormat& format, const std::string& value, Options* options) {
  if (value == "multifiles") {
    options->configuration = ZEM_ASSEMBLY_MULTIPLE;
    options->severalFiles = true;
    options->jtStructure = "fully_shattered";
  } else if (value == "singlefile" && isJt(format)) {
    setDefaultConfiguration(format, options);
  }
  // The host is asked about the resulting configuration, not about the text of the value. A failed
  // call counts as unsupported, and then the defaults of the format are restored.
  int supported = 0;
  if (ZemOutputAssemblyConfigurationIsSupported(format.model, options->configuration, &supported) ==
          0 &&
      supported) {
    return;
  }
  dpgWarning(1, "Invalid value %s given for AssemblyConfiguration\n", value.c_str());
  setDefaultConfiguration(format, options);
}

// Reads one option of the request, such as what the file must contain. Returns false if the format
// doesn't have this option.
bool readOption(const dtarnFormat& format, const std::string& name, const std::string& value,
                Options* options) {
  if (name == "output_prefix" || name == "output_suffix") return true;  // part of the file's name
  // The limits are tried before the check for STL because they apply to STL as well as to the
  // other formats. Apart from them and the parts of the name, STL knows only "filetype".
  if (readQuality(name, value, options)) return true;
  if (isStl(format)) {
    if (name != "filetype") return false;
    // Any value except "binary" gives a text file. An unknown one causes a warning here but still
    // counts as read, so `hasInvalid` stays false.
    options->isBinary = value == "binary";
    if (!options->isBinary && value != "ascii") {
      dpgWarning(1, "Given option value %s is not valid for option name %s", value.c_str(),
                 name.c_str());
    }
    return true;
  }
  if (name == "convertgeometry") {
    readGeometry(format, value, options);
  } else if (name == "assemblyconfiguration") {
    readConfiguration(format, value, options);
  } else if (name == "convertannotations" && isJt(format)) {
    // Other values, such as "no", are accepted and leave the annotations out.
    if (value == "yes") options->qualityFlags |= QUALITY_ANNOTATIONS;
  } else {
    return false;
  }
  return true;
}

Options readOptions(const dtarnFormatJob& request) {
  const dtarnFormat& format = request.format;
  Options options;
  // Must come before the loop, since the defaults depend on the format and an option for the
  // configuration overrides them.
  setDefaultConfiguration(format, &options);
  for (const auto& [name, value] : request.variant.options) {
    if (value.empty()) {
      dpgWarning(1, "Given option %s is not Valid for %s", name.c_str(), format.name);
      options.hasInvalid = true;
    } else if (!readOption(format, name, value, &options)) {
      dpgWarning(1, "Given Option: %s and Value: %s is not Valid for type %s\n", name.c_str(),
                 value.c_str(), format.name);
      options.hasInvalid = true;
    }
  }
  return options;
}

// ---- Objects of the host

using Representation =
    dtarnHostHandle<ZemOutputBrepRepresentation, ZemOutputBrepRepresentationFree>;
using Inclusion = dtarnHostHandle<ZemOutputInclusion, ZemOutputInclusionFree>;

// Fills `made` with the kinds of geometry that the request names. If it names none, or the host
// rejects the combination, `made` stays without an object and the host gets a null pointer
// instead. Only the rejection is reported and marks the options as invalid.
void makeRepresentation(const dtarnFormat& format, Options* options, Representation* made) {
  if (!options->wireframe && !options->surfaces && !options->solids && !options->quilts) return;
  int supported = 0;
  if (ZemOutputBrepRepresentationAlloc(&made->data) == 0 &&
      ZemOutputBrepRepresentationFlagsSet(made->data, options->wireframe, options->surfaces,
                                          options->solids, options->quilts) == 0 &&
      ZemOutputBrepRepresentationIsSupported(format.model, made->data, &supported) == 0 &&
      supported) {
    return;
  }
  // The allocation may have succeeded before a later step failed. The pointer is cleared after the
  // release so that the handle doesn't free the object again and writeModel doesn't pass it on.
  if (made->data) ZemOutputBrepRepresentationFree(made->data);
  made->data = nullptr;
  dpgWarning(1, "Options for ConvertGeometry not Supported for this format[%s]\n", format.name);
  dpgWarning(1, "Converting with Default Options\n");
  options->hasInvalid = true;
}

// The limits for the fineness of triangles, in an array that the host has allocated. That is
// necessary because the host copies the array when it writes the file.
class Quality {
 public:
  explicit Quality(const Options& options) {
    // If the allocation fails, get() returns null. makeInclusion then leaves out the limits, while
    // the STL export gives up.
    if (ZemArrayAlloc(3, 1, &values_.data) != 0) return;
    std::copy_n(options.quality, 3, values_.data);
  }
  const double* get() const { return values_.data; }

 private:
  dtarnHostArray<double> values_;
};

void makeInclusion(const Options& options, const Quality& quality, Inclusion* made) {
  if (ZemOutputInclusionAlloc(&made->data) != 0) return;
  if (options.datums || options.facets) {
    ZemOutputInclusionFlagsSet(made->data, options.datums, 0, options.facets);
  }
  // Also done when the request gave no limits, because the flags additionally carry the choices
  // for quilts and annotations.
  if (quality.get()) {
    ZemOutputInclusionWithOptionsSet(made->data, quality.get(), options.qualityFlags);
  }
}

// ---- Exports

// Reports the result of an export. Returns true on success.
bool report(const dtarnFormatJob& request, int status) {
  const std::string& name = request.job->model->fileName;
  if (status == 0) {
    monitorDrawing("Successfully exported Model " + name + " to " + request.format.name + "\n");
  } else {
    dpgError(kModelFormatError, 1, "Failed to export Model %s to %s (%d)\n", name.c_str(),
             request.format.name, status);
  }
  return status == 0;
}

// Writes the file under the bare name `base`, so the caller must have set up the target folder
// before. `options` isn't const because makeRepresentation may still mark it as invalid.
bool writeModel(const dtarnFormatJob& request, const std::string& base, Options* options) {
  const std::u16string name = dtarnWide(base.c_str());
  if (name.size() > kLongestName) {
    dpgError(kModelFormatError, 1, "Length of output file name \"%s\" is too long - max is 259\n",
             base.c_str());
    return false;
  }
  const ZemMdl model = request.job->model->model;
  const int format = request.format.model;
  int status = 0;
  // With the default profile, none of the options read from the request reach the host.
  if (request.job->useDefExportProfile) {
    status = ZemIntf3DFileWriteWithDefaultProfile(model, format, name.c_str());
  } else {
    Representation representation;
    Inclusion inclusion;
    makeRepresentation(request.format, options, &representation);
    // The array and both handles must live until the host has written the file, so they share this
    // block with the call.
    const Quality quality(*options);
    makeInclusion(*options, quality, &inclusion);
    status = ZemIntf3DFileWrite(model, format, name.c_str(), options->configuration, nullptr,
                                representation.data, inclusion.data, nullptr);
  }
  return report(request, status);
}

// Returns whether the file needs a plain name, because the host can't write this format under names
// with non-ASCII characters. Warns in this case.
bool needsPlainName(const dtarnFormatJob& request, const std::string& base) {
  if (request.format.model != ZEM_3D_PARASOLID || !dpgStringHasHighBytes(base.c_str())) {
    return false;
  }
  constexpr char kText[] =
      "Exporting non-ascii multibyte characters to PARASOLID format fails, so renaming output file "
      "to \"parasolid\"";
  dpgWarning(1, "%s.\n", kText);
  dvconServerTell(std::string("WARNING: ") + kText);
  return true;
}

bool export3D(const dtarnFormatJob& request, Options* options) {
  const dtarnFile* job = request.job;
  const bool isAssembly = dtarnModelIsAssembly(job->model);
  if (job->useDefExportProfile) {
    // With the default profile, an assembly takes the route through the work folder and the zip
    // whatever the request says, and the setting for JT isn't touched.
    options->severalFiles = isAssembly;
  } else if (isJt(request.format)) {
    const int status = dtarnConfigoptSet("out3d_jt_structure", options->jtStructure.c_str());
    if (status != 0) {
      dpgError(kModelFormatError, 1,
               "Failed to set Config option \"out3d_jt_structure\" [err = %d]\n", status);
      return false;
    }
  }
  const std::string base = dvconOutputVariantBaseName(job->file, request.variant);
  const bool isPlain = needsPlainName(request, base);
  // "multifiles" for a single part still gives one plain file, since both conditions on the left
  // must hold. A plain name always leads to a zip, even for a part.
  if ((options->severalFiles && isAssembly) || isPlain) {
    const dtarnWorkFolder folder;
    // The file in the work folder may be called "parasolid", but the zip gets its name from the
    // request in dtarnAltFilesZip. Packing happens only after a successful write and while
    // `folder` still exists.
    return folder.isReady() && writeModel(request, isPlain ? "parasolid" : base, options) &&
           dtarnAltFilesZip(request, folder);
  }
  dtarnOutputPlace place;
  if (!dtarnOutputPlaceFind(request, false, &place)) return false;
  const dtarnDirectoryScope directory(place.directory);
  if (!directory.isReady() || !writeModel(request, place.base, options)) return false;
  dtarnOutputPlaceFilled(request, place);
  return true;
}

bool dtarnModelStlExport(const dtarnFormatJob& request, const Options& options) {
  dtarnOutputPlace place;
  if (!dtarnOutputPlaceFind(request, false, &place)) return false;
  const dtarnDirectoryScope directory(place.directory);
  const Quality quality(options);
  // Neither case has a status from the host, so -1 stands for it in the message.
  if (!directory.isReady() || !quality.get()) return report(request, -1);
  // Unlike writeModel, this call gets the file name with its extension.
  const int status = ZemIntfSliceFileWithOptionsMdlnameExport(
      request.job->model->model, dtarnWide(place.fileName.c_str()).c_str(),
      options.isBinary ? ZEM_FILE_SLA_BINARY : ZEM_FILE_SLA_ASCII, quality.get(),
      options.qualityFlags, nullptr, nullptr);
  if (!report(request, status)) return false;
  dtarnOutputPlaceFilled(request, place);
  return true;
}

bool dtarnModelIdxExport(const dtarnFormatJob& request) {
  const ZemMdl model = request.job->model->model;
  dtarnOutputPlace place;
  if (!dtarnOutputPlaceFind(request, false, &place)) return false;
  // Tries the full path first. Only if the host rejects the folder is the export repeated from
  // inside it with the bare file name; any other error is final.
  int status = ZemEcadExport(model, dtarnWide((place.directory + place.fileName).c_str()).c_str());
  if (status == ZEM_TK_INVALID_DIR) {
    const dtarnDirectoryScope directory(place.directory);
    status = ZemEcadExport(model, dtarnWide(place.fileName.c_str()).c_str());
  }
  if (!report(request, status)) return false;
  dtarnOutputPlaceFilled(request, place);
  return true;
}

}  // namespace

// Chooses the exporter by name, since PDF, STL and IDX have no host number to go by. PDF leaves
// early because dtarnPdfExport reports its own stage and completion.
bool dtarnModelAltFormatExport(const dtarnFormatJob& request) {
  const std::string name = request.format.name;
  if (name == "PDF") return dtarnPdfExport(request, false);
  dvconStageReport(DVF_STAGE_LONG, ("Converting Model to Format " + name).c_str());
  bool isExported = false;
  // Options are not read for IDX, so none are reported as invalid either.
  if (name == "IDX") {
    isExported = dtarnModelIdxExport(request);
  } else {
    Options options = readOptions(request);
    isExported =
        isStl(request.format) ? dtarnModelStlExport(request, options) : export3D(request, &options);
    // Stands before the check of the result, so the server hears about ignored options even if the
    // export failed. It can't move further up, because the export itself may still set
    // `hasInvalid`.
    if (options.hasInvalid) dvconServerTell("Invalid options Ignored for " + name);
  }
  if (!isExported) return false;
  dvconServerTell("Complete");
  dvconProgressComplete();
  return true;
}

// Serves drawings and models alike; exportDrawing and dtarnModelAltFormatExport both return its
// result directly.
bool dtarnPdfExport(const dtarnFormatJob& request, bool isDrawing) {
  enum Property { PROPERTY_IS_MODEL = 30, PROPERTY_VIEWS = 43 };
  dvconStageReport(DVF_STAGE_LONG, isDrawing ? "Converting Drawing to Format PDF"
                                             : "Converting Model to Format PDF");
  dtarnOutputPlace place;
  if (!dtarnOutputPlaceFind(request, false, &place)) return false;
  const std::u16string name = dtarnWide(place.fileName.c_str());
  // The limit applies to the name with its extension here, because this is the name that the host
  // gets.
  if (name.size() > kLongestName) {
    dpgError(kModelFormatError, 1,
             "Length of output PDF file name \"%s\" is too long - max is 259\n",
             place.fileName.c_str());
    return false;
  }
  // The handle owns the options, so the early returns below need no release of their own.
  dtarnHostHandle<ZemPDFoptions, ZemPDFoptionsFree> options;
  int status = ZemPDFoptionsAlloc(&options.data);
  if (status != 0) {
    dpgError(56298, 1, "Call to ZemTK function ZemPDFoptionsAlloc failed (%d)\n", status);
    return false;
  }
  ZemPDFoptionsIntpropertySet(options.data, PROPERTY_IS_MODEL, isDrawing ? 0 : 1);
  if (isDrawing) {
    dtarnPdfOptionsSet(request.job, options.data);
  } else {
    // A failure here is only a warning, and the export goes on with whatever view the host uses.
    status = ZemPDFoptionsIntpropertySet(options.data, PROPERTY_VIEWS, 0);
    if (status != 0) {
      dpgWarning(1, "Failed to set view to export to current view, err [%d]\n", status);
    }
  }
  const dtarnDirectoryScope directory(place.directory);
  // An unavailable folder is turned into a status of the host, so both kinds of failure share one
  // message.
  status = directory.isReady() ? ZemPDFExport(request.job->model->model, name.c_str(), options.data)
                               : ZEM_TK_INVALID_DIR;
  if (status != 0) {
    dpgError(kModelFormatError, 1, "Failed to export to PDF format (%d)\n", status);
    return false;
  }
  dtarnOutputPlaceFilled(request, place);
  dvconServerTell("Complete");
  dvconProgressComplete();
  return true;
}
