#include "converter/entry/appearance.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <initializer_list>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/texture.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "images/image_file.h"
#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/source.h"

namespace {

constexpr int kSide = 0;  // the side of a surface whose properties are read

constexpr int kColourFromMap = 1;
constexpr int kColourExplicit = 2;
constexpr uint32_t kIsColour = 0x7f000000;  // marks an index that is itself a colour

// Names of the models whose invalid colours have been reported. One message for each model is
// enough.
struct WrongColours {
  std::set<std::string> models;
};

void reportColour(dtarnFile* job, int status) {
  const std::string& name = job->model->fileName;
  if (!job->record<WrongColours>().models.insert(name).second) return;
  if (status == 0) {
    dpgError(DTARN_ERROR_LOOK, 1, "A colour of %s is no number and left out\n", name.c_str());
  } else {
    dpgError(DTARN_ERROR_LOOK, 1, "The host failed to tell the colours of %s (%d)\n", name.c_str(),
             status);
  }
}

// Returns whether all values are finite and small enough: the product of two of them must fit into
// a `float`.
bool areUsable(std::initializer_list<double> values) {
  constexpr double kMost = 1e18;
  return std::all_of(values.begin(), values.end(), [](double v) { return std::fabs(v) <= kMost; });
}

// Returns whether the numbers of an appearance, such as its colour and its transparency, are finite
// and not too large for the output. Reports an appearance for which they aren't.
bool isUsable(dtarnFile* job, const ZemAppearanceProps& p) {
  const double* c = p.color;
  const double* h = p.highlightColor;
  if (areUsable({p.ambient, p.diffuse, p.highlight, p.shininess, p.transparency, c[0], c[1], c[2],
                 h[0], h[1], h[2]})) {
    return true;
  }
  reportColour(job, 0);
  return false;
}

// Returns whether the host has given a colour. `status` is the result of its function. Failures are
// reported, unless the item simply has no colour.
bool gotColour(dtarnFile* job, int status) {
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) reportColour(job, status);
  return status == 0;
}

dappAppearance* getColour(dtarnFile* job, const double rgb[3]) {
  if (!areUsable({rgb[0], rgb[1], rgb[2]})) {
    reportColour(job, 0);
    return nullptr;
  }
  const float values[3] = {static_cast<float>(rgb[0]), static_cast<float>(rgb[1]),
                           static_cast<float>(rgb[2])};
  return dappFileGetColourAppearance(job->file->appearances, values);
}

// The appearance that was used last. Most faces of a model look the same, so the next face usually
// needs it again.
struct LastAppearance {
  ZemAppearanceProps props = {};
  std::string picture;  // empty without a texture
  dappAppearance* appearance = nullptr;
};

// The colours in the host's colour map, as far as they have been needed. Null means that the host
// has no such colour.
struct ColourMap {
  std::optional<dappAppearance*> entries[51];
};

dappAppearance* getMapColour(dtarnFile* job, uint32_t index) {
  ColourMap& map = job->record<ColourMap>();
  if (index >= std::size(map.entries)) return nullptr;
  std::optional<dappAppearance*>& entry = map.entries[index];
  if (entry) return *entry;
  double rgb[3] = {};
  entry = nullptr;
  if (gotColour(job, ZemColormapGet(static_cast<int>(index), rgb))) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_COLOUR, "Got type %d color: %g %g %g\n",
               static_cast<int>(index), rgb[0], rgb[1], rgb[2]);
    entry = getColour(job, rgb);
  }
  return *entry;
}

// Warns once in a job that some files lack something, such as pictures. `isTold` remembers that.
void tellLoss(const dtarnFile* job, const char* what, bool* isTold) {
  if (std::exchange(*isTold, true)) return;
  dpgWarning(
      1, "Some files of the result can't store %s, such as those of %s, which look plain there\n",
      what, job->model->fileName.c_str());
}

// Returns a material with these properties from the structure file's table. Adds it if the table
// doesn't have an equal one.
dappMaterial* addMaterial(dtarnFile* job, const ZemAppearanceProps& props) {
  dappMaterial* material = dappMaterialCreate();
  const bool blackHighlight =
      std::all_of(props.highlightColor, props.highlightColor + 3, [](double c) { return c == 0; });
  for (int i = 0; i < 3; i++) {
    material->ambient[i] = static_cast<float>(props.color[i] * props.ambient);
    material->diffuse[i] = static_cast<float>(props.color[i] * props.diffuse);
    material->specular[i] = static_cast<float>(
        blackHighlight ? props.highlight : props.highlightColor[i] * props.highlight);
  }
  // In the host, shininess ranges from 0 to 1. In the file it ranges from 1 to 128. The exponent
  // makes the values between these limits a little smaller.
  material->shininess = static_cast<float>(pow(std::max(props.shininess, 0.0), 1.3) * 127 + 1);
  if (job->useTransparency) material->opacity = static_cast<float>(1 - props.transparency);
  if (job->losesTransparency && props.transparency > 0) {
    tellLoss(job, "transparent colours", &dtarnState.lostTransparencyIsTold);
  }

  return dappFileKeep(job->file->appearances, material);
}

dappAppearance* addAppearance(dtarnFile* job, dappAppearance* appearance) {
  return dappFileKeep(job->file->appearances, appearance);
}

// Gives an appearance the name that it has in the host. If the structure file already has a
// different appearance of that name, or if the one into which it will be merged has, a digest of
// the appearance is appended. Shapes of scenes name their materials and are written before that.
void setName(dtarnFile* job, dappAppearance* appearance, const char16_t* hostName) {
  if (!hostName[0]) {
    dappAppearanceSetDefaultName(appearance);
    return;
  }
  std::string name = dtarnNarrow(hostName);
  if (plat::GetEnv("KSTEL_DATA_BASE")) name += "_AssingedAppearanceName";
  dappAppearanceSetName(appearance, name.c_str());
  const auto isTaken = [&](const dvfFile* file) {
    const dappAppearance* other =
        file ? dappFileFindAppearance(file->appearances, name.c_str()) : nullptr;
    return other && dappAppearanceCompare(other, appearance) != 0;
  };
  if (isTaken(job->file) || isTaken(dvconCommandGetTop())) {
    const dpgOwned<char> digest(dappAppearanceDigest(appearance));
    dappAppearanceSetName(appearance, (name + "_" + digest.get()).c_str());
  }
}

// Reads the colour that a user sees on an item, including colours that assemblies give it. Returns
// false if there is none.
bool getVisibleProps(dtarnFile* job, const ZemModelitem* item, ZemAppearanceProps* props) {
  return gotColour(job, ZemMdlVisibleSideAppearancepropsGet(item, &job->model->path, kSide, props));
}

// ---- Textures

struct MissingTextures {
  std::set<std::string> models;
};

// Models whose pictures dtarnFileAddSurfaceColour has left out.
struct LostPictures {
  std::set<std::string> models;
};

void reportTexture(dtarnFile* job, int status) {
  const std::string& name = job->model->fileName;
  if (!job->record<MissingTextures>().models.insert(name).second) return;
  dpgWarning(1, "The host failed to tell the textures of %s (%d)\n", name.c_str(), status);
}

// Finds out how a texture is placed on an item (`placement`), and which picture it shows. Returns
// false if the item has no texture.
bool getTexture(dtarnFile* job, const ZemModelitem* item, ZemTexturePlacement* placement,
                ZemTextureProps* props) {
  enum TextureType : int32_t { PICTURE = 1, NAMED = 2 };
  ZemTextureProps found = {};
  dtarnHostArray<ZemTexturePlacement> placements;
  int status = ZemSurfaceSideTexturepropsGet(item, kSide, &found);
  if (status == 0) {
    status = ZemSurfaceSideTextureplacementpropsGet(item, kSide, &placements.data);
  }
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) reportTexture(job, status);
  if (status != 0 || !placements.measure()) return false;
  bool isFound = false;
  for (int i = 0; i < placements.count; i++) {
    const ZemTexturePlacement& candidate = placements.data[i];
    const bool isPicture = candidate.textureType == PICTURE && found.fileName[0];
    const bool isNamed = candidate.textureType == NAMED && found.textureName[0];
    if (candidate.projection == 0 || (!isPicture && !isNamed)) continue;
    *placement = candidate;
    *props = found;
    if (isNamed) std::copy_n(found.textureName, ZEM_PATH_SIZE, props->fileName);
    isFound = true;
    if (isPicture) break;
  }
  return isFound;
}

// Copies a texture's picture to the output in its own format. This is done when the picture can't
// be converted. The file is named `base`, with the extension of the original. `isPng` only changes
// the warning. Returns the path of the file, or "" if it can't be written. `earlier` receives the
// path under which a picture of the same name would already be.
std::string keepFormat(dvfFile* file, const char* source, const std::string& base, bool isPng,
                       dvfSource* texture, std::string* earlier) {
  const char* dot = strrchr(dpgFileNameSkipPath(source), '.');
  if (!dot || dpgStricmp(dot, strrchr(texture->outputName, '.')) == 0) return "";
  const dpgOwned<char> name(dvfFileNameTextureOutput(file, base.c_str(), dot + 1));
  *earlier = dvfFileWrittenOutput(file, name.get());
  const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_EXTRA, name.get());
  if (started.empty()) return "";
  if (!dvconTextureWrite(source, name.get(), started.c_str())) return "";
  dpgWarning(1, "Texture file \"%s\" keeps its format, which viewers of the job may not read%s\n",
             name.get(), isPng ? ": PNG pictures can't be converted" : "");
  dpgReplaceText(&texture->outputName, name.get());
  return started;
}

// Writes a picture into the output folder. Existing files aren't overwritten, because other
// products may use them, and neither are pictures that this job has written for a linked structure
// file. An existing file with the same content is reused; if its content differs, the picture gets
// another name.
void writePicture(dvfFile* file, const char* source, dvfSource* texture) {
  const auto start = [&] {
    return dvfFileStartOutput(file, DVF_OUTPUT_FILE_EXTRA, texture->outputName);
  };
  std::string base = dpgFileNameSkipPath(texture->outputName);
  base.resize(base.rfind('.'));
  std::string earlier = dvfFileWrittenOutput(file, texture->outputName);
  std::string started = start();
  if (started.empty()) return;
  const bool isPng =
      dpiFileTypeFromExtension(source) != dpiFileTypeFromExtension(texture->outputName) &&
      dpiImageFileIsPng(source);
  if (isPng || !dvconTextureWrite(source, texture->outputName, started.c_str())) {
    started = keepFormat(file, source, base, isPng, texture, &earlier);
    if (started.empty()) return;
  }
  const std::string first = texture->outputName;
  const std::string extension = first.substr(first.rfind('.') + 1);
  while (dpgFileExists(earlier.c_str()) &&
         !plat::HaveSameContents(started.c_str(), earlier.c_str()).value_or(false)) {
    free(texture->outputName);
    texture->outputName = dvfFileNameTextureOutput(file, base.c_str(), extension.c_str());
    earlier = dvfFileWrittenOutput(file, texture->outputName);
  }
  if (texture->outputName == first) return;
  const std::string moved = start();
  if (!moved.empty() && dpgRename(started.c_str(), moved.c_str()) != 0) {
    dpgError(DTARN_ERROR_LOOK, 1, "Failed to write texture file \"%s\"\n", texture->outputName);
  }
}

// Gets a picture from the host and writes it to the output, in a format that viewers of the job can
// read.
void convertPicture(dtarnFile* job, const char* name, dvfSource* texture) {
  const char* target = texture->outputName;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_TEXTURE, "Added texture [%s] -> [%s]\n", name,
             target);
  char16_t path[ZEM_PATH_SIZE] = {};
  int isTemporary = 0;
  const int status = ZemTexturePathGet(dtarnWide(name).c_str(), 1, path, &isTemporary);
  if (status != 0) {
    dpgError(56303, 1,
             "Call to ZemTexturePathGet failed for texture [%s] (error %d) -\n"
             "    texture file [%s] cannot be generated\n"
             "    The host has no picture of that name for the models in [%s]\n",
             name, status, target, job->model->directory.c_str());
    return;
  }
  const std::string source = dtarnNarrow(path);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_TEXTURE,
             "Converting texture file [%s] -> [%s]\n", source.c_str(), target);
  writePicture(job->file, source.c_str(), texture);
  if (!isTemporary) return;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_TEXTURE, "Removing temporary file [%s]\n",
             source.c_str());
  dpgRemove(source.c_str());
}

// Returns the entry for a texture in the structure file's table. Each picture is converted only
// once, even if the conversion fails.
dappTexture* addTexture(dtarnFile* job, const char* name) {
  dvfSource* source = dvfFileAddSource(job->file, DVF_SOURCE_TEXTURE_QUIET, name, nullptr, nullptr,
                                       nullptr, nullptr);
  if (source->converted) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_TEXTURE, "Already added texture [%s]\n",
               name);
  } else {
    convertPicture(job, name, source);
    dvfFileTextureIsWritten(job->file, source);
  }
  dappTexture* texture = dappTextureCreate();
  dappTextureSetName(texture, dpgFileNameSkipPath(source->outputName));
  return dappFileKeep(job->file->appearances, texture);
}

// Returns the properties for a picture on an item without a colour. Viewers multiply a picture by
// the colour below it, so only on white does it keep its own colours.
ZemAppearanceProps plainWhite() {
  ZemAppearanceProps props = {};
  props.ambient = props.diffuse = 1;
  std::fill_n(props.color, 3, 1.0);
  return props;
}

bool isSolidWeld(const ZemModelitem* item) {
  ZemFeature feature = {};
  int flag = 0;
  return ZemGeomitemFeatureGet(item, &feature) == 0 &&
         ZemMdlIsSolidWeld(feature.owner, &flag) == 0 && flag != 0;
}

}  // namespace

dtarnItemAppearancePtr dtarnItemAppearanceGet(dtarnFile* job, int32_t type, int32_t id,
                                              const ZemModelitem* item) {
  ZemAppearanceProps props = {};
  const bool found =
      gotColour(job, ZemSurfaceSideAppearancepropsGet(item, kSide, &props)) ||
      ((type == ZEM_ITEM_SURFACE || isSolidWeld(item)) && getVisibleProps(job, item, &props));
  const bool hasColour = found && isUsable(job, props);
  ZemTexturePlacement placement = {};
  ZemTextureProps texture = {};
  const bool isLost = job->losesPictures && !dtarnState.lostPicturesAreTold;
  bool isTextured = (job->textureFlags || isLost) && getTexture(job, item, &placement, &texture);
  if (isTextured && isLost) tellLoss(job, "pictures", &dtarnState.lostPicturesAreTold);
  if (!job->textureFlags) isTextured = false;
  if (!hasColour && !isTextured) return nullptr;
  auto record = std::make_shared<dtarnItemAppearance>();
  record->owner = item->owner;
  record->type = type;
  record->id = id;
  record->props = hasColour ? props : plainWhite();
  if (isTextured) {
    record->placement = placement;
    record->picture = texture.fileName;
  }
  record->unit = job->model->unitScale;
  return record;
}

dtarnItemAppearancePtr dtarnPropsItemAppearance(dtarnFile* job, const ZemAppearanceProps& props) {
  if (!isUsable(job, props)) return nullptr;
  auto record = std::make_shared<dtarnItemAppearance>();
  record->props = props;
  return record;
}

dtarnItemAppearancePtr dtarnItemAppearanceCopy(const dtarnItemAppearancePtr& record) {
  return record ? std::make_shared<dtarnItemAppearance>(*record) : nullptr;
}

dappAppearance* dtarnFileAddAppearance(dtarnFile* job, dtarnItemAppearance* record) {
  if (!record) return nullptr;
  if (record->appearance) return record->appearance;

  LastAppearance& last = job->record<LastAppearance>();
  const char* picture =
      job->textureFlags && record->placement.projection != 0 ? record->picture.c_str() : "";
  if (!last.appearance || last.picture != picture ||
      memcmp(&last.props, &record->props, sizeof last.props) != 0) {
    dappAppearance* appearance = dappAppearanceCreate();
    appearance->material = addMaterial(job, record->props);
    if (*picture) appearance->diffuseTexture = addTexture(job, picture);
    setName(job, appearance, record->props.name);
    last.props = record->props;
    last.picture = picture;
    last.appearance = addAppearance(job, appearance);
  }
  record->appearance = last.appearance;
  return record->appearance;
}

dappAppearance* dtarnFileAddColour(dtarnFile* job, dtarnItemAppearance* record) {
  if (!dtarnIsTextured(record)) return dtarnFileAddAppearance(job, record);
  dtarnItemAppearance plain = *record;
  plain.placement = {};
  plain.appearance = nullptr;
  return dtarnFileAddAppearance(job, &plain);
}

dappAppearance* dtarnFileAddSurfaceColour(dtarnFile* job, dtarnItemAppearance* record) {
  const std::string& name = job->model->fileName;
  if (dtarnIsTextured(record) && job->record<LostPictures>().models.insert(name).second) {
    dpgWarning(
        1,
        "Cables, pipelines and facets of %s are shown without the picture %s, which can't be "
        "placed on them\n",
        name.c_str(), record->picture.c_str());
  }
  return dtarnFileAddColour(job, record);
}

dappAppearance* dtarnPropsAppearanceAdd(dtarnFile* job, const ZemAppearanceProps* props) {
  if (!props || !isUsable(job, *props)) return nullptr;
  dappAppearance* appearance = dappAppearanceCreate();
  appearance->material = addMaterial(job, *props);
  dappAppearanceSetDefaultName(appearance);
  return addAppearance(job, appearance);
}

dappAppearance* dtarnColourAppearanceGet(dtarnFile* job, const ZemColor* colour) {
  if (!colour) return nullptr;
  double rgb[3];
  if (colour->method == kColourExplicit) {
    std::copy(colour->rgb, colour->rgb + 3, rgb);
  } else if (colour->method != kColourFromMap || colour->index == 0 ||
             !gotColour(job, ZemColormapGet(colour->index, rgb))) {
    return nullptr;
  }
  return getColour(job, rgb);
}

void dtarnColorToAppearance(dtarnFile* job, const ZemColor* colour, int32_t index) {
  dappAppearance*& current = job->file->context.appearance;
  if (colour && colour->method == kColourExplicit) {
    current = getColour(job, colour->rgb);
    return;
  }
  const auto code =
      static_cast<uint32_t>(colour && colour->method == kColourFromMap ? colour->index : index);
  if (!(code & kIsColour)) {
    current = getMapColour(job, code);
    return;
  }
  const double rgb[3] = {(code >> 16 & 0xFF) / 256.0, (code >> 8 & 0xFF) / 256.0,
                         (code & 0xFF) / 256.0};
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_COLOUR,
             "Got user defined color 0x%08x: %g %g %g\n", code, rgb[0], rgb[1], rgb[2]);
  current = getColour(job, rgb);
}
