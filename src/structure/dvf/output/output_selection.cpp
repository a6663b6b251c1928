/*
 * Turns the recipe into the list of functions that write the job's files. dvfFileSelectOutputs
 * finds the release of each format, creates the folders, gathers the switches in `outputFlags`,
 * and then fills the lists of finish steps and shape writers. On the way it sets `outputLevel`,
 * `shapeFormat` and `shapeExtension`. Most of the functions after it answer questions about the
 * result, such as file extensions or whether textures can be stored, by comparing the listed
 * function pointers with those in dvfWriters. Their answers therefore mean something only once the
 * selection is done.
 */
#include "structure/dvf/output/output_selection.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <string>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/journal/user_reach.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/source.h"

namespace {

enum : int32_t { NO_OUTPUT_FORMAT = 11232 };

// Each row holds a recipe key, the bit it sets in `outputFlags`, and the value passed as default.
// DVF_OUTPUT_DRAWING and the two bits for "outputSided" aren't here because they depend on more
// than whether one switch is on.
const struct {
  drcpKey key;
  uint32_t flag;
  int byDefault;
} kSwitches[] = {
    {"outputSource", DVF_OUTPUT_SOURCE, 0},
    {"outputAuthorState", DVF_OUTPUT_AUTHOR_STATE, 0},
    {"outputLink", DVF_OUTPUT_LINK, 0},
    {"outputSingleShape", DVF_OUTPUT_SINGLE_SHAPE, 0},
    {"outputAnalytical", DVF_OUTPUT_ANALYTICAL, 0},
    {"outputTessellation", DVF_OUTPUT_TESSELLATION, 1},
    {"outputTextAsLines", DVF_OUTPUT_TEXT_AS_LINES, 1},
    {"outputKSDatumLayer", DVF_OUTPUT_KS_DATUM_LAYER, 1},
    {"outputDatumPlaneFace", DVF_OUTPUT_DATUM_PLANE_FACE, 1},
    {"outputAsciiED", DVF_OUTPUT_ASCII_ED, 0},
    {"outputAsciiOL", DVF_OUTPUT_ASCII_OL, 0},
    {"outputGzipCGM", DVF_OUTPUT_GZIP_CGM, 0},
    {"outputGzipDWG", DVF_OUTPUT_GZIP_DWG, 0},
    {"outputGzipHPGL", DVF_OUTPUT_GZIP_HPGL, 0},
    {"outputSubComponent", DVF_OUTPUT_SUB_COMPONENT, 0},
    {"outputMassProps", DVF_OUTPUT_MASS_PROPS, 0},
    {"outputSolid", DVF_OUTPUT_SOLID, 1},
    {"outputWireframe", DVF_OUTPUT_WIREFRAME, 0},
    {"outputCurve", DVF_OUTPUT_CURVE, 0},
    {"outputCosmeticGeom", DVF_OUTPUT_COSMETIC_GEOM, 0},
    {"outputDatumQuilt", DVF_OUTPUT_DATUM_QUILT, 0},
    {"outputDatumPlane", DVF_OUTPUT_DATUM_PLANE, 0},
    {"outputDatumCurve", DVF_OUTPUT_DATUM_CURVE, 0},
    {"outputDatumPoint", DVF_OUTPUT_DATUM_POINT, 0},
    {"outputDatumAxis", DVF_OUTPUT_DATUM_AXIS, 0},
    {"outputDatumCsys", DVF_OUTPUT_DATUM_CSYS, 0},
    {"outputAnnotPlanar", DVF_OUTPUT_ANNOT_PLANAR, 0},
    {"outputAnnotFloat", DVF_OUTPUT_ANNOT_FLOAT, 0},
    {"outputAnnotScreen", DVF_OUTPUT_ANNOT_SCREEN, 0},
};

// The formats in which the job writes its output.
struct Formats {
  int viewer;  // release of the viewer, 0 for none; 1500 and above is the current one
  std::vector<dvfFormatWriter> others;
  const char* externalName;
  // Stays empty if the recipe names no external format. Either function may be null, so both are
  // tested before use.
  dvfExternalWriter external;
};

// An entry in a table that says which function writes the files for which version of the viewer.
// The entries are sorted from the newest version to the oldest. The first one whose `version` isn't
// newer than the viewer is used.
template <class Writer>
struct Entry {
  int version;
  // Appears in monitor lines and in the message about a format that isn't built in.
  const char* name;
  Writer writer;
  // Goes to `outputLevel` or `shapeFormat`, depending on the table.
  int32_t format;
};

// Returns the functions for all formats but the viewer's that the recipe selects. Those of a format
// that isn't supported are null.
std::vector<dvfFormatWriter> otherWriters(const dvfFile* file) {
  std::vector<dvfFormatWriter> writers;
  for (const dvfFormat& format : dvfFormats()) {
    const int release = dvfFormatRelease(file, format);
    if (format.id == DVF_FORMAT_VIEWER || release <= 0) continue;
    const char* name = format.setting.text();
    // Takes the first match, so if a format has several writers, the one with the highest `since`
    // must come first in dvfWriters.others.
    const auto found = std::find_if(dvfWriters.others.begin(), dvfWriters.others.end(),
                                    [&](const dvfFormatWriter& writer) {
                                      return writer.format == format.id && writer.since <= release;
                                    });
    // A format without a writer still gets an entry. select() then finds the null function and can
    // report the format by its name; without the entry, the format would be dropped silently.
    writers.push_back(found != dvfWriters.others.end()
                          ? *found
                          : dvfFormatWriter{format.id, 0, name, nullptr, name, nullptr, {}, {}});
  }
  return writers;
}

// Creates the folders for all kinds of output files that the job writes. The name of the output may
// contain further folders; they are created too.
bool makeFolders(dvfFile* file, const Formats& formats) {
  // Must be noted before the folders are created below, since afterwards the output folder exists
  // in any case.
  file->outputDirectoryMade = file->outputDirectory && !dpgFileExists(file->outputDirectory);
  std::vector<dvfOutputFolder> uses;
  // Without subfolders, this folder is needed even if the viewer's format isn't selected.
  if (!file->useSubDirectories || formats.viewer > 0) uses.push_back(DVF_FOLDER_VIEWER);
  for (const dvfFormatWriter& writer : formats.others) {
    uses.push_back(dvfFormats()[writer.format].folder);
    if (writer.format != DVF_FORMAT_SCENE) continue;
    uses.insert(uses.end(), {DVF_FOLDER_SCENE, DVF_FOLDER_MATERIAL, DVF_FOLDER_TEXTURE});
  }
  return std::all_of(uses.begin(), uses.end(), [file](dvfOutputFolder use) {
    std::string folder = dvfFileOutputPath(file, file->outputName, nullptr, use);
    // Cuts the path behind its last '/': "sub/frame" becomes "sub/". Without a '/', rfind returns
    // npos, npos + 1 wraps to 0, and the empty result means that there is nothing to create.
    folder.resize(folder.rfind('/') + 1);
    return folder.empty() || dvfOutputFolderMake(dpgEmptyIfNull(file->outputDirectory), folder);
  });
}

// The type of the last argument decides between this function, for structure files, and the next
// one, for shapes. A null function adds nothing, and the result is then that of dvfNotBuilt.
bool select(dvfFile* file, const char* name, dvfFinishStep step) {
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating %s assembly files\n", name);
  if (!step) return dvfNotBuilt((std::string(name) + " assembly files").c_str());
  return dvfFileAddFinishStep(file, step);
}

bool select(dvfFile* file, const char* name, dvfShapeWriter writer) {
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating %s files\n", name);
  if (!writer) return dvfNotBuilt((std::string(name) + " files").c_str());
  return dvfFileAddShapeWriter(file, writer);
}

// Chooses the functions that write structure files. Also sets `outputLevel`, the format on which
// the conversion depends. If the job writes other formats beside the viewer's files, such as scenes
// (.vdi) or assembly listings (_ps), it is still the viewer's format.
bool selectStructure(dvfFile* file, const Formats& formats) {
  const dvfWriterTable& w = dvfWriters;
  const Entry<dvfFinishStep> viewers[] = {
      {1500, "ed v3d", w.edV3d, DVF_LEVEL_ED_V3D}, {1400, "ed v3c", w.edV3c, DVF_LEVEL_ED_V3C},
      {1300, "ed v3b", w.edV3b, DVF_LEVEL_ED_V3B}, {1100, "ed v3a", w.edV3a, DVF_LEVEL_ED_V3A},
      {1010, "ed v3", w.edV3, DVF_LEVEL_ED_V3},    {910, "ed v2a", w.edV2a, DVF_LEVEL_ED_V2A},
      {900, "ed v2", w.edV2, DVF_LEVEL_ED_V2},     {700, "ed v1a", w.edV1a, DVF_LEVEL_ED_V1},
      {1, "ed v1", w.edV1, DVF_LEVEL_ED_V1},
  };
  // Release 1450 skips the entry for 1500 and takes "ed v3c". Release 0 matches no entry, so
  // neither a step nor a level is set here. The viewer's step is added before all others because
  // mainExtension takes the extension from the first step.
  for (const auto& entry : viewers) {
    if (formats.viewer < entry.version) continue;
    if (!select(file, entry.name, entry.writer)) return false;
    // Depends on `outputFlags`, which must be complete by now. Release 1500 gives 20, or 19 with
    // DVF_OUTPUT_ASCII_ED. The level of "ed v1" and "ed v1a" has no binary form and stays 4.
    const bool binary =
        entry.format != DVF_LEVEL_ED_V1 && !(file->outputFlags & DVF_OUTPUT_ASCII_ED);
    file->outputLevel = entry.format + (binary ? 1 : 0);
    break;
  }
  for (const dvfFormatWriter& other : formats.others) {
    if (!select(file, other.structureName, other.structure)) return false;
    // Without the viewer's format, the last format in the list determines the level.
    if (formats.viewer <= 0) file->outputLevel = other.level;
  }
  if (formats.external.structure) {
    dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating output to external format %s files\n",
               formats.externalName);
    if (!dvfFileAddFinishStep(file, formats.external.structure)) return false;
    if (formats.viewer <= 0) file->outputLevel = DVF_LEVEL_EXTERNAL;
  }
  return true;
}

bool selectShapes(dvfFile* file, const Formats& formats) {
  const dvfWriterTable& w = dvfWriters;
  const uint32_t annotations =
      DVF_OUTPUT_ANNOT_PLANAR | DVF_OUTPUT_ANNOT_FLOAT | DVF_OUTPUT_ANNOT_SCREEN;
  // Only exactly 2000 selects light shapes. Other high releases, such as 1500, go on to the
  // branches below.
  if (formats.viewer == 2000) {
    if (!select(file, "ksg v1 shape", w.ksg)) return false;
    if (file->outputFlags & annotations) {
      dpgWarning(1, "Annotations are left out: light shape files (outputKStel=2000) have none\n");
    }
    file->shapeFormat = DVF_SHAPE_KSG;
    file->shapeExtension = ".ksg";
  } else if (formats.viewer >= 1200 && (file->outputFlags & annotations)) {
    // Used only if annotations are wanted. Release 1500 without them gets "ol v8" from the table
    // below, and so does release 1100 even with them.
    if (!select(file, "ol v9 shape", w.olV9)) return false;
    file->shapeFormat = DVF_SHAPE_OL_V9;
  } else {
    // These limits differ from those for structure files: release 900 writes "ed v2" but "ol v7b".
    // The three v7 writers share one format number, so code that must tell them apart compares the
    // functions.
    const Entry<dvfShapeWriter> viewers[] = {
        {1000, "ol v8 shape", w.olV8, DVF_SHAPE_OL_V8},
        {800, "ol v7b shape", w.olV7b, DVF_SHAPE_OL_V7},
        {700, "ol v7a shape", w.olV7a, DVF_SHAPE_OL_V7},
        {621, "ol v7 shape", w.olV7, DVF_SHAPE_OL_V7},
        {600, "ol v6 shape", w.olV6, DVF_SHAPE_OL_V6},
        {1, "ol v4 shape", w.olV4, DVF_SHAPE_OL_V4},
    };
    for (const auto& entry : viewers) {
      if (formats.viewer < entry.version) continue;
      if (!select(file, entry.name, entry.writer)) return false;
      file->shapeFormat = entry.format;
      break;
    }
  }
  if (formats.external.shape) {
    if (!dvfFileAddShapeWriter(file, formats.external.shape)) return false;
    if (formats.viewer <= 0) file->shapeFormat = DVF_SHAPE_EXTERNAL;
  }
  for (const dvfFormatWriter& other : formats.others) {
    // A format without extensions for shapes has no shape files, so its missing writer isn't an
    // error.
    if (dvfFormats()[other.format].shapes.empty()) continue;
    if (!select(file, other.shapeName, other.shape)) return false;
    if (formats.viewer <= 0) file->shapeFormat = other.shapeFormat;
  }
  return true;
}

// Returns the format that `writer` writes, or null if that is the viewer's or a drawing.
template <class Writer>
const dvfFormat* otherFormatOf(Writer writer, Writer dvfFormatWriter::*member) {
  // Compares function pointers, so a function that isn't in this table gives null. The index works
  // because a format's id is its position in dvfFormats().
  for (const dvfFormatWriter& other : dvfWriters.others) {
    if (other.*member == writer) return &dvfFormats()[other.format];
  }
  return nullptr;
}

// Returns how many of the job's shape files are light ones (.ksg). These contain neither ids of
// faces nor textures.
int64_t lightWriterCount(const dvfFile* file) {
  return std::count(file->shapeWriters, file->shapeWriters + file->shapeWriterCount,
                    dvfWriters.ksg);
}

}  // namespace

int dvfFileSelectOutputs(dvfFile* file) {
  // The code below mostly adds bits, so those of an earlier selection must go first.
  file->outputFlags = 0;
  Formats formats = {dvfFormatRelease(file, dvfFormats()[DVF_FORMAT_VIEWER]),
                     otherWriters(file),
                     drcpFileGetString(file->recipe->adapter, "outputExternFormat", ""),
                     {}};
  // A failure to load costs only this format. The job goes on with the others.
  if (*formats.externalName &&
      !dvfDriver.externalWriterLoad(file, formats.externalName, &formats.external)) {
    dpgWarning(1, "Failed to load & initialize external writer (%s) skipping conversion type\n",
               formats.externalName);
  }
  if (formats.viewer <= 0 && formats.others.empty() && !formats.external.structure) {
    dpgError(NO_OUTPUT_FORMAT, 1, "No output format has been selected.\n");
  }
  if (!makeFolders(file, formats)) return -1;
  dvfFileRecoverOutputs(file);

  // Must come before selectStructure and selectShapes, which read these flags to choose between
  // text and binary and between shape writers.
  for (const auto& s : kSwitches) {
    if (dvfGetSwitch(file->recipe, s.key, s.byDefault)) file->outputFlags |= s.flag;
  }
  if ((file->outputFlags & DVF_OUTPUT_SINGLE_SHAPE) && (file->outputFlags & DVF_OUTPUT_LINK)) {
    dpgWarning(1, "outputLink has no effect: outputSingleShape makes one file of the product\n");
    file->outputFlags &= ~DVF_OUTPUT_LINK;
  }

  // Either tessellation or analytical output is enough to keep the lines. As outputTessellation is
  // 1 by default, the warning needs a recipe that turns it off.
  constexpr uint32_t kLines = DVF_OUTPUT_WIREFRAME | DVF_OUTPUT_COSMETIC_GEOM |
                              DVF_OUTPUT_DATUM_CURVE | DVF_OUTPUT_DATUM_QUILT;
  if ((file->outputFlags & kLines) &&
      !(file->outputFlags & (DVF_OUTPUT_TESSELLATION | DVF_OUTPUT_ANALYTICAL))) {
    dpgWarning(1, "Edges, curves and quilts are missing: outputTessellation=0 leaves them out\n");
  }

  // The driver limits what may be written, whatever the recipe says. Both lists are cleared
  // outside the conditions, so that no old writers remain when nothing is selected.
  const uint32_t allowed = dvfDriver.flagsGet();
  dvfFileClearFinishSteps(file);
  if ((allowed & DVF_DRIVER_STRUCTURE) && dvfGetSwitch(file->recipe, "outputAssembly")) {
    if (!selectStructure(file, formats)) return -1;
  }

  // The default for the viewer's shapes. It must be set before selectShapes, which replaces it for
  // light shapes.
  file->shapeExtension = ".ol";
  dvfFileClearShapeWriters(file);
  if (dvfGetSwitch(file->recipe, "outputShape")) {
    if ((allowed & DVF_DRIVER_SHAPES) && !selectShapes(file, formats)) return -1;
    // Added after the other shape writers, so that the thumbnail gives the main file its extension
    // only if there is no other shape writer.
    if ((allowed & DVF_DRIVER_THUMBNAILS) && !select(file, "kst thumbnail", dvfWriters.thumbnail)) {
      return -1;
    }
  }

  if ((allowed & DVF_DRIVER_DRAWINGS) && dvfGetSwitch(file->recipe, "outputDrawing") &&
      formats.viewer > 0) {
    // Without this switch, no writer is added and only the flag below announces the drawings. With
    // it, the drawings are made by one more shape writer.
    if (!dvfGetSwitch(file->recipe, "generateDrawingFromShape")) {
      dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating drawing files\n");
    } else if (!select(file, "hpgl shapeDrawing", dvfWriters.hpglShape)) {
      return -1;
    }
    file->outputFlags |= DVF_OUTPUT_DRAWING;
  }

  const int sided = dvfGetSwitch(file->recipe, "outputSided");
  // Values other than 1 and 2 set neither bit.
  if (sided == 1) file->outputFlags |= DVF_OUTPUT_SIDED_1;
  if (sided == 2) file->outputFlags |= DVF_OUTPUT_SIDED_2;
  return 0;
}

bool dvfFileHasOutputs(const dvfFile* file) {
  if (file->finishStepCount > 0 || file->shapeWriterCount > 0) return true;
  if (file->outputFlags & DVF_OUTPUT_SOURCE) return true;
  dpgError(NO_OUTPUT_FORMAT, 1,
           "The recipe selects no output: \"outputAssembly\" and \"outputShape\" are 0, or "
           "\"outputKStel\" is\n");
  return false;
}

std::string dvfFileStructureExtension(dvfFinishStep writer) {
  // The two oldest structure formats have an extension of their own. Functions that aren't found
  // below either get ".kss".
  if (writer == dvfWriters.edV1 || writer == dvfWriters.edV1a) return ".ed";
  const dvfFormat* other = otherFormatOf(writer, &dvfFormatWriter::structure);
  return other ? other->structures[0] : ".kss";
}

const char* dvfFileShapeExtension(const dvfFile* file, dvfShapeWriter writer) {
  // These two writers aren't tied to a format in the table, so they must be recognised before the
  // lookup, or they would get the viewer's extension.
  if (writer == dvfWriters.thumbnail) return ".kst";
  if (writer == dvfWriters.hpglShape) return ".plt";
  const dvfFormat* other = otherFormatOf(writer, &dvfFormatWriter::shape);
  if (!other) return file->shapeExtension;
  const bool isText = file->outputFlags & DVF_OUTPUT_ASCII_OL;
  // The list has the binary extension first and the text one last; with a single entry, both are
  // the same. The pointer belongs to the format table, so the caller must not free it.
  return (isText ? other->shapes.back() : other->shapes.front()).c_str();
}

namespace {

// Returns the extension of the job's main output file, or "" if it has none.
std::string mainExtension(const dvfFile* file) {
  if (file->finishStepCount > 0) {
    // If other steps exist too, they come before the external one, and the first of them gives the
    // extension.
    if (file->outputLevel == DVF_LEVEL_EXTERNAL && file->finishStepCount == 1) {
      return dpgEmptyIfNull(dvfDriver.externalExtensionGet());
    }
    return dvfFileStructureExtension(file->finishSteps[0]);
  }
  if (file->shapeWriterCount > 0) return dvfFileShapeExtension(file, file->shapeWriters[0]);
  // A worker without writers of its own still reports the structure file's extension.
  if (dvfDriver.runModeGet() == DVF_RUN_WORKER) return ".kss";
  return file->outputFlags & DVF_OUTPUT_SOURCE ? ".kso" : "";
}

}  // namespace

std::string dvfFilePlannedOutput(const dvfFile* file) {
  // Needs `rootSource`, which must not be null here.
  std::string name = file->rootSource->outputName;
  const std::string extension = mainExtension(file);
  if (extension.empty()) return "";
  // A listing's "extension" is its whole file name, so it replaces the last part of the path:
  // "/out/frame" becomes "/out/_ps".
  if (extension == DVF_LISTING_NAME) return name.substr(0, name.rfind('/') + 1) + extension;
  // In a package job, the main file is the package, in its own folder, instead of the structure
  // file.
  if (extension == ".kss" && (file->optionFlags & DVF_OPTION_PACKAGE)) {
    dpgOwned<char> package(dpgFileNameBuild(file->packageDirectory, file->outputName, "ksz"));
    return package.get();
  }
  return name + extension;
}

bool dvfFileHidesLayers(const dvfFile* file) {
  const dvfWriterTable& w = dvfWriters;
  const bool isText = file->outputFlags & DVF_OUTPUT_ASCII_OL;
  // Without shape writers, the result is true. Light files count as unable only in their text
  // form.
  return std::none_of(
      file->shapeWriters, file->shapeWriters + file->shapeWriterCount, [&](dvfShapeWriter writer) {
        return writer == w.olV4 || writer == w.hpglShape || (writer == w.ksg && isText) ||
               otherFormatOf(writer, &dvfFormatWriter::shape);
      });
}

bool dvfFileTakesTextures(const dvfFile* file) {
  // Light files alone can't hold textures, but one other shape writer is enough for true. Without
  // shape writers, the result is true as well.
  return file->shapeWriterCount == 0 || lightWriterCount(file) < file->shapeWriterCount;
}

dvfLookStorage dvfFileLookStorage(const dvfFile* file) {
  const dvfWriterTable& w = dvfWriters;
  // One shape file of the oldest viewer format or one listing rules out both pictures and
  // transparency.
  const bool isPlain = std::any_of(
      file->shapeWriters, file->shapeWriters + file->shapeWriterCount, [&](dvfShapeWriter writer) {
        const dvfFormat* other = otherFormatOf(writer, &dvfFormatWriter::shape);
        return writer == w.olV4 || (other && other->id == DVF_FORMAT_LISTING);
      });
  const bool isForOldViewers =
      std::any_of(file->finishSteps, file->finishSteps + file->finishStepCount,
                  [&](dvfFinishStep step) { return step == w.edV1 || step == w.edV1a; });
  // Light shapes rule out pictures but not transparency; old structure files do the opposite. A
  // job with "ed v3d" and light shapes gives {false, true}.
  return {!isPlain && lightWriterCount(file) == 0, !isPlain && !isForOldViewers};
}

bool dvfFileTakesDatums(const dvfFile* file) {
  const dvfWriterTable& w = dvfWriters;
  return std::none_of(file->shapeWriters, file->shapeWriters + file->shapeWriterCount,
                      [&](dvfShapeWriter writer) {
                        // `olV7` is refused but `olV7a` and `olV7b` aren't: release 650 gives
                        // false, release 700 true.
                        return writer == w.olV4 || writer == w.olV6 || writer == w.olV7 ||
                               writer == w.ksg || otherFormatOf(writer, &dvfFormatWriter::shape);
                      });
}

dvfColourStorage dvfFileColourStorage(const dvfFile* file) {
  bool isForViewer = true, ofComponents = true;
  // Looks at the formats in the recipe, not at the selected steps. One format with geometry beside
  // the viewer's clears `isForViewer`, and `ofComponents` survives only if all such formats are
  // scenes.
  for (const dvfFormat& format : dvfFormats()) {
    if (format.id == DVF_FORMAT_VIEWER || !format.hasGeometry) continue;
    if (dvfFormatRelease(file, format) <= 0) continue;
    isForViewer = false;
    ofComponents &= format.id == DVF_FORMAT_SCENE;
  }
  // Relies on the levels rising with the versions. "ed v3a" (13, or 14 as binary) can colour paths
  // but not whole assemblies, which takes at least 15. Light shapes have no face ids, so they rule
  // out `ofFaces`.
  const bool ofPaths = isForViewer && file->outputLevel >= DVF_LEVEL_ED_V3A;
  return {ofPaths, ofPaths && lightWriterCount(file) == 0, ofComponents,
          isForViewer && file->outputLevel >= DVF_LEVEL_ED_V3B};
}

bool dvfFileIsKStelOutput(const dregNode* adapter) {
  // Reads only the recipe, so it works before dvfFileSelectOutputs. If both keys are missing, the
  // defaults INT_MAX and 3 make the result true.
  return drcpFileGetInteger(adapter, "outputKStel", INT_MAX) >= 1500 &&
         drcpFileGetInteger(adapter, "outputKSA", 3) >= 3;
}
