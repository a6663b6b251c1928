/*
 * Fills file->lodSettings from the two profiles that the recipe names, first "prep", then "lod".
 * Each reader takes its values through a Profile, which hands the key and a default to the
 * recipe's lookup. The settings are cleared beforehand, so the readers can skip what a missing
 * profile or a disabled stage doesn't need, and those fields stay zero. The strip and fan settings
 * are an exception: they are read even without a profile and passed on to the mesh stages at once.
 */
#include "structure/dvf/levels/lod_settings.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <string>

#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "foundation/dreg/registry.h"
#include "mesh/dot/stages/strip.h"
#include "structure/dvf/file.h"

namespace {

// Far more levels than anybody needs, so a mistake in a recipe doesn't fill the memory.
constexpr int32_t kMaxLevels = 100;
constexpr float kRadiansPerDegree = 0.017453292f;

// Default settings of one level of detail. They are used for the settings that the recipe leaves
// out.
struct LevelDefaults {
  double dist;
  int locn, type;
  double perc;
  int bnde, dece;
  double dect;
  int edge;
  double edgt;
};
// The row is the level's index, and the values stand in the order of the fields above. From level
// 1 on the distance doubles with each row, but level 7 and later get 8.0 again, so a recipe with
// more than seven levels has to set their lodDist to keep them apart.
constexpr LevelDefaults kLevelDefaults[] = {
    {0.0, 1, DVF_LOD_REDUCE, 0, 0, 1, 0.05, 0, 0},  //
    {0.25, 0, DVF_LOD_REDUCE, 40, 0, 1, 1, 0, 1},   //
    {0.5, 0, DVF_LOD_REDUCE, 40, 0, 1, 2, 1, 2},    //
    {1.0, 0, DVF_LOD_REDUCE, 40, 0, 1, 5, 1, 5},    //
    {2.0, 0, DVF_LOD_REDUCE, 40, 1, 1, 10, 1, 10},  //
    {4.0, 0, DVF_LOD_REDUCE, 40, 0, 1, 100, 1, 100},
    {8.0, 0, DVF_LOD_REDUCE, 40, 0, 0, 0, 0, 0},  // also for all further levels
};

// One of the recipe's named groups of settings for levels of detail, such as "prep/fine".
class Profile {
 public:
  // Finds the profile that the recipe uses, a named group of settings such as "prep/fine". The
  // single setting `kind`, here "prep", contains the profile's name, "fine".
  Profile(const drcpFile* recipe, const drcpKey& kind) {
    const char* name = drcpFileGetString(recipe->adapter, kind, nullptr);
    if (!name || !*name) return;
    dregNode* profiles = dregNodeGetCreateChildFromName(recipe->root, kind.text(), false);
    if (profiles) node_ = dregNodeGetCreateChildFromName(profiles, name, false);
    // A missing or empty name has already returned without a warning. The name "none" is silent
    // too, but it is looked up first, so a profile that is really called "none" would be used.
    if (!node_ && strcmp(name, "none") != 0) {
      dpgWarning(1,
                 "There is no profile \"%s/%s\" in the recipe [%s]: meshes are made without it\n",
                 kind.text(), name, dpgShown(recipe->fileName));
    }
  }

  bool found() const { return node_ != nullptr; }
  // This also runs with a null node_: readPreparation reads the strip and fan settings before it
  // checks found().
  int integer(const drcpKey& key, int defaultValue) const {
    return drcpFileGetInteger(node_, key, defaultValue);
  }
  float number(const drcpKey& key, double defaultValue) const {
    return static_cast<float>(drcpFileGetDouble(node_, key, defaultValue));
  }
  // For example, 70 degrees become 1.2217 radians and the cosine 0.342. A larger angle has a
  // smaller cosine, which matters for each comparison with these settings.
  float cosine(const drcpKey& key, double defaultDegrees) const {
    const float radians = number(key, defaultDegrees) * kRadiansPerDegree;
    return static_cast<float>(std::cos(static_cast<double>(radians)));
  }

 private:
  const dregNode* node_ = nullptr;
};

// There are three outcomes: normRmv only removes the normals, normFrc replaces them all, and
// otherwise the existing ones are welded and completed as nwld and normGen say.
void readNormals(const Profile& profile, dvfLodSettings* settings) {
  settings->normRemove = profile.integer("normRmv", 0);
  settings->normGenerate = 0;
  settings->nwld = 0;
  if (settings->normRemove) return;

  settings->normGenerate = profile.integer("normFrc", 0);
  if (settings->normGenerate) {
    // prepare() removes normals before it generates new ones, so none of the old survive. Welding
    // stays off here, as no old normals would be left for it.
    settings->normRemove = 1;
  } else {
    settings->nwld = profile.integer("nwld", 1);
    if (settings->nwld) settings->nwldCos = profile.cosine("nwldATol", 0.1);
    settings->normGenerate = profile.integer("normGen", 1);
  }
  if (settings->normGenerate) settings->normCos = profile.cosine("normATol", 70);
}

void readPreparation(const Profile& profile, dvfLodSettings* settings) {
  settings->prepEnabled = profile.found();
  settings->fans = profile.integer("optmTrifan", 1) != 0;
  settings->strips = profile.integer("optmTristrip", 1) != 0;
  settings->polylines = profile.integer("optmPolyline", 1) != 0;
  settings->stripSize = profile.integer("optmStripSize", 60);
  settings->fanSize = profile.integer("optmTrifanSize", 10);
  // Sets how triangles are joined to strips and fans. This is done even if the recipe has no such
  // settings, because this thread may still have those of an earlier job.
  dvfLodUseArrangement(*settings);
  // The cleaning settings stay zero from here on, so each cleaning stage counts as switched off.
  if (!profile.found()) return;

  settings->rdup = profile.integer("rdup", 1);
  settings->edgeWeld = profile.integer("edgeWeld", 1);
  if (settings->edgeWeld) settings->edgeWeldDist = profile.number("edgeWeldDist", 0.5);
  settings->weld = profile.integer("weld", 1);
  if (settings->weld) {
    settings->weldDist = profile.number("weldDist", 1);
    // The default is a marker and not a length. prepare() multiplies it by the chord height, which
    // keeps it negative.
    settings->weldJoinDist = profile.number("weldJoinDist", -1);
    settings->weldICos = profile.cosine("weldIAng", 15);
    settings->weldCCos = profile.cosine("weldCAng", 45);
  }
  settings->flip = profile.integer("flip", 1);
  if (settings->flip) settings->flipConv = profile.integer("flipConv", 0);
  settings->rtht = profile.integer("rtht", 1);
  settings->rsmt = profile.integer("rsmt", 1);
  // Both stages share one tolerance, so either of them needs these two values. With a chord height
  // of 0.01, the default size of 0.1 means a length of 0.001.
  if (settings->rtht || settings->rsmt) {
    settings->rsmtSize = profile.number("rsmtSize", 0.1);
    settings->rsmtMaxPerc = profile.number("rsmtMaxPerc", 10);
  }
  readNormals(profile, settings);
}

void readLevel(const Profile& profile, int32_t index, dvfLodLevel* level) {
  // Index 2 uses row 2, while index 9 is limited to row 6, the last one.
  const auto& defaults = kLevelDefaults[std::min<size_t>(index, std::size(kLevelDefaults) - 1)];
  // The number replaces the "#" of the key, counted from 0: "lodDist#" is read as "lodDist2" for
  // index 2.
  const auto integer = [&](const drcpKey& key, int value) {
    return profile.integer(key.numbered(index), value);
  };
  const auto number = [&](const drcpKey& key, double value) {
    return profile.number(key.numbered(index), value);
  };
  level->dist = number("lodDist#", defaults.dist);
  level->locn = integer("lodLocn#", defaults.locn);
  level->type = integer("lodType#", defaults.type);
  level->perc = number("lodPerc#", defaults.perc);
  level->bnde = integer("lodBnde#", defaults.bnde);
  level->dece = integer("lodDece#", defaults.dece);
  level->dect = number("lodDect#", defaults.dect);
  level->edge = integer("lodEdge#", defaults.edge);
  level->edgt = number("lodEdgt#", defaults.edgt);
}

void readLevels(const Profile& profile, dvfLodSettings* settings) {
  settings->lodEnabled = profile.found();
  if (!profile.found()) return;

  settings->trans = static_cast<uint8_t>(profile.integer("trans", 0));
  settings->lodNo = profile.integer("lodNo", 6);
  settings->maxLPF = profile.integer("maxLPF", 4);
  settings->bbox = profile.integer("bbox", 1);
  settings->bboxScrn = profile.number("bboxScrn", 0.002);
  settings->bboxMaxSz = profile.number("bboxMaxSz", 0.5);
  settings->bboxMinDt = profile.number("bboxMinDt", 0.5);
  settings->bboxMinRd = profile.number("bboxMinRd", 50);
  settings->noth = profile.integer("noth", 1);
  settings->nothScrn = profile.number("nothScrn", 0.001);
  settings->nothMaxSz = profile.number("nothMaxSz", 0.5);
  settings->nothMinDt = profile.number("nothMinDt", 1);

  // A lodNo of 0 becomes 1 and 250 becomes 100. At least one level must remain, because the
  // statistics compare all levels with levels[0].
  if (settings->lodNo < 1 || settings->lodNo > kMaxLevels) {
    dpgWarning(1, "The recipe's lodNo is %d: 1 to %d levels are possible\n", settings->lodNo,
               kMaxLevels);
    settings->lodNo = std::clamp(settings->lodNo, 1, kMaxLevels);
  }
  settings->maxLPF = std::max(settings->maxLPF, 1);
  // The list was emptied before, so the new entries start with zero in the fields that aren't
  // settings, such as the totals.
  settings->levels.resize(settings->lodNo);
  for (int32_t i = 0; i < settings->lodNo; i++) readLevel(profile, i, &settings->levels[i]);
}

}  // namespace

void dvfLodUseArrangement(const dvfLodSettings& settings) {
  dotSetOptimiseParameters(settings.fans, settings.strips, settings.polylines, settings.stripSize,
                           settings.fanSize);
}

void dvfFileReadLodSettings(dvfFile* file) {
  // This also clears the totals, filesGenerated and chordHeight, so reading the settings again
  // restarts the statistics.
  file->lodSettings = {};
  readPreparation(Profile(file->recipe, "prep"), &file->lodSettings);
  readLevels(Profile(file->recipe, "lod"), &file->lodSettings);
}
