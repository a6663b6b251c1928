// Tests the cleaning of meshes and their levels of detail, as recipes ask for them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "foundation/dpg/message.h"
#include "geometry/dgl/face.h"
#include "mesh/dot/test_solid.h"
#include "mesh/dot/walk.h"
#include "structure/dvf/levels/lod_generate.h"
#include "structure/dvf/levels/lod_settings.h"
#include "structure/dvf/limits.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/test_file.h"
#include "structure/dvf/tolerance.h"

namespace {

// In metres, this is the 10 millimetres that makeLevels writes to the recipe as dglTolMax. Both
// must change together.
constexpr double kChord = 0.01;

// A structure file whose top node has a shape.
class LodFile : public dvfTestFile {
 public:
  // `settings` are for both profiles, whose keys differ, such as "lodNo=2 lodType1=4".
  void makeLevels(const std::string& settings, bool prep, bool lod) {
    set("adapter/dglTolMax", "10");  // millimetres
    set("prep/standard/rdup", "1");
    set("lod/standard/trans", "0");
    // The profiles exist in the recipe in any case, but they are used only if the adapter names
    // them. Without the name, cleaning or the making of levels is left out.
    if (prep) set("adapter/prep", "standard");
    if (lod) set("adapter/lod", "standard");
    std::istringstream words(settings);
    for (std::string word; words >> word;) {
      // "lodNo=2" is split into the key "lodNo" and the value "2". Values can't contain spaces, as
      // these separate the words.
      const size_t sign = word.find('=');
      for (const char* profile : {"prep/standard/", "lod/standard/"}) {
        set((profile + word.substr(0, sign)).c_str(), word.substr(sign + 1).c_str());
      }
    }
    // Both functions read the recipe, so they must come after all calls of set. The levels come
    // last because their tolerances are multiples of the chord height.
    dvfFileReadTolerance(file);
    dvfFileReadLodSettings(file);
    dvfAssemblyGenerateLods(file, file->top);
  }

  dotOctree* octree() { return file->top->shape->octree; }

  dglFace* addFace() { return dvfAssemblyAddFaceWithLoops(file, file->top, nullptr, nullptr); }

  // `normals` may be null.
  void addTriangle(dglFace* face, const std::array<dmdVector, 3>& corners, const dmdVector* normals,
                   bool isReversed) {
    file->context.normalMode = normals ? DOT_VERTEX_NORMAL : DOT_VERTEX_PLAIN;
    dotVertex* vertices[3];
    for (int i = 0; i < 3; i++) {
      const dmdVector p = corners[i], n = normals ? normals[i] : p;
      const float point[3] = {float(p.x), float(p.y), float(p.z)};
      const float normal[3] = {float(n.x), float(n.y), float(n.z)};
      vertices[i] = dvfAssemblyAddVertex(file, file->top, file->context.normalMode, point, normal,
                                         nullptr, nullptr);
    }
    // Exchanging two corners turns the winding round. Each vertex takes its normal along, so the
    // caller has to turn the normals itself if they are to match.
    if (isReversed) std::swap(vertices[0], vertices[1]);
    dotGroupAddTriangle(octree(), dvfAssemblyGetFaceGroup(file, file->top, face), vertices[0],
                        vertices[1], vertices[2]);
  }

  dglFace* secondTop = nullptr;  // second copy of the top face, see addSolid
};

// Comparing the floats exactly works because the callers pass 0 or a near distance that they got
// from the octree itself.
Patch patchAt(const dotOctree* octree, float distance) {
  Patch patch;
  forEachTriangle(octree, [&](const dotTriangle* t) {
    if (t->group->lod->nearDist == distance) patch.push_back(cornersOf(t));
  });
  return patch;
}

// ---- Solids as a host provides them: each face has its own mesh, with normals

constexpr double kHeight = 2;

// A solid is generated as one mesh, and faceAt then tells to which face a place belongs. In both
// solids the face with the number 1 is the top, on which addSolid relies.
struct Solid {
  const char* name;
  double (*add)(TestMesh* mesh, std::mt19937* random);  // returns the exact volume
  int (*faceAt)(const dmdVector& place);
  dmdVector (*normal)(int face, const dmdVector& place);
};
const Solid kSolids[] = {
    {"cylinder",
     [](TestMesh* mesh, std::mt19937* random) {
       return addCylinder(mesh, kHeight, kChord, random);
     },
     [](const dmdVector& p) { return int(outOfCylinder(p, kHeight, kChord).z); },
     [](int face, const dmdVector& p) {
       // Face 0 is the curved side, whose normal points away from the axis. For the ends the face
       // number itself is the z direction.
       return face ? dmdVector(0, 0, face) : dmdVector(p.x, p.y, 0);
     }},
    {"rounded box",
     [](TestMesh* mesh, std::mt19937* random) { return addRoundedBox(mesh, kChord, random); },
     [](const dmdVector& p) {
       // The three signs act as digits with the weights 9, 3 and 1, so each combination has its
       // own number from -13 to 13. An offset of (0.2, 0, -0.3) gives 9 + 0 - 1 = 8, and one
       // straight up gives 1, the top. Offsets within 0.001 count as zero, so rounding errors
       // don't create further faces.
       const auto sign = [](double x) { return (x > 1e-3) - (x < -1e-3); };
       const dmdVector out = outOfRoundedBox(p);
       return sign(out.x) * 9 + sign(out.y) * 3 + sign(out.z);
     },
     [](int, const dmdVector& p) { return 1 / length(outOfRoundedBox(p)) * outOfRoundedBox(p); }},
};

enum Damage { kSound, kReversed, kDoubled, kMissing };  // what is wrong with the top face

// Splits the generated mesh into faces, each with its own vertices, so that neighbours aren't
// joined, and applies the damage to the top. The result is the volume of the sound solid, even if
// the top is missing.
double addSolid(LodFile* file, const Solid& solid, uint32_t seed, Damage damage) {
  // The second number must be outside the range of faceAt, or the copy would be mixed with another
  // face.
  constexpr int kTop = 1, kSecondTop = 100;
  std::mt19937 random(seed);
  TestMesh mesh;
  const double volume = solid.add(&mesh, &random);
  std::map<int, dglFace*> faces;
  forEachTriangle(mesh.octree, [&](const dotTriangle* t) {
    const auto corners = cornersOf(t);
    // The centre decides, because corners at a crease belong to two faces. The normals below use
    // the same face number, so at the rim of a cylinder the side and the end get different
    // normals.
    const int at = solid.faceAt((1.0 / 3) * (corners[0] + corners[1] + corners[2]));
    const auto add = [&](int face, double side) {
      // A new entry of the map is null, which makes the face on its first use.
      dglFace*& record = faces[face];
      if (!record) record = file->addFace();
      dmdVector normals[3];
      // For a reversed face the normals are turned as well as the winding. It is consistent in
      // itself, and only its neighbours show that it is the wrong way round.
      for (int i = 0; i < 3; i++) normals[i] = side * solid.normal(at, corners[i]);
      file->addTriangle(record, corners, normals, side < 0);
    };
    if (at != kTop || damage != kMissing) add(at, at == kTop && damage == kReversed ? -1 : 1);
    if (at == kTop && damage == kDoubled) add(kSecondTop, 1);
  });
  if (damage == kDoubled) file->secondTop = faces[kSecondTop];
  return volume;
}

}  // namespace

TEST(dvfPrepare, SolidsAreClosedWoundOutwardAndKeepTheirCreases) {
  // This is the default rsmtSize of 0.1 times the chord height, so 0.001.
  constexpr double kSliver = 0.1 * kChord;
  // A single level that is a plain copy in location 0. It changes nothing but the owner: the
  // meshes of all faces end up in the body.
  constexpr char kGathered[] = "lodNo=1 lodType0=1 lodLocn0=0";
  const struct {
    const char* name;
    Damage damage;
    bool isGathered;  // else each face keeps its mesh
  } cases[] = {
      {"sound", kSound, false},
      {"all faces in one mesh", kSound, true},
      {"a face reversed", kReversed, false},
      {"a face missing", kMissing, false},
      {"a face doubled", kDoubled, false},
      {"a face doubled in one mesh", kDoubled, true},
  };
  for (const auto& c : cases) {
    for (const Solid& solid : kSolids) {
      for (uint32_t seed = 1; seed <= 3; seed++) {
        SCOPED_TRACE(c.name);
        SCOPED_TRACE(solid.name);
        SCOPED_TRACE(seed);
        LodFile file;
        const double volume = addSolid(&file, solid, seed, c.damage);
        // Makes sure that the faces start unjoined, so that closed edges further down are the work
        // of the cleaning.
        EXPECT_GT(countOpenEdges(file.octree()), 50);
        file.makeLevels(c.isGathered ? kGathered : "", true, c.isGathered);

        double area = 0;
        forEachTriangle(file.octree(), [&](const dotTriangle* t) {
          const auto [p, q, r] = cornersOf(t);
          const dmdVector centre = (1.0 / 3) * (p + q + r), normal = cross(q - p, r - p);
          const double size = length(normal);
          area += size / 2;
          // The length of the cross product is twice the area. Divided by the longest side, it is
          // the smallest height of the triangle, which is what makes a sliver.
          EXPECT_GE(size / std::max({length(q - p), length(r - q), length(p - r)}), kSliver);
          EXPECT_GT(dot(normal, solid.normal(solid.faceAt(centre), centre)), 0);
          for (const dotVertex* corner : t->corners) {
            const float* n = corner->normal;
            // A cosine of 0.8 is about 37 degrees. If the normals of a cylinder's side and end
            // were averaged across their right angle, they would be 45 degrees off, with a cosine
            // of 0.71, and fail here.
            EXPECT_GT(dot(normal, {n[0], n[1], n[2]}) / size, 0.8);
          }
        });
        // The duplicate face is kept.
        if (file.secondTop && !c.isGathered) dglFaceDelete(file.secondTop);
        // If the top is missing, the hole must stay: open edges are expected then.
        EXPECT_EQ(countOpenEdges(file.octree()) == 0, c.damage != kMissing);
        // The tolerance is the volume of a layer over the whole surface that is one chord height
        // thick.
        if (c.damage != kMissing) { EXPECT_NEAR(volumeOf(file.octree()), volume, area * kChord); }
        EXPECT_EQ(meshFault(file.octree()), "");
      }
    }
  }
}

TEST(dvfLods, StayNearTheOriginal) {
  for (const Solid& solid : kSolids) {
    SCOPED_TRACE(solid.name);
    LodFile file;
    addSolid(&file, solid, 1, kSound);
    // The original has to be copied first, because makeLevels changes the mesh in place.
    const Patch original = patchAt(file.octree(), 0);
    // Six levels are allowed in the file and a saving of 1 percent is enough, so that few levels
    // are dropped and many can be measured.
    file.makeLevels(
        "maxLPF=6 lodPerc1=1 lodPerc2=1 lodPerc3=1 lodPerc4=1 "
        "lodDist1=2 lodDist2=8 lodDist3=20 lodDist4=50 lodDist5=100",
        true, true);

    const dvfLodSettings& settings = file->lodSettings;
    int level = 0;
    for (float near = 0; near != kLodNone;
         near = dotOctreeGetNextLodDistance(file.octree(), near)) {
      const Patch patch = patchAt(file.octree(), near);
      // Neither further than the recipe allows, nor by more than four pixels of a screen that shows
      // a metre at a distance of a metre with 1200. The cleaning may move points by one chord
      // height.
      const double allowed = settings.levels[settings.levels[level++].keptIndex].dect * kChord;
      // The level's own tolerance is found through keptIndex, since dropped levels shift the
      // numbering. If level 3 was kept as number 2, levels[2].keptIndex is 3 and its default dect
      // of 5 allows 0.05. Four of 1200 pixels are 1/300 of the distance: from 30 metres on that is
      // 0.1, so 0.05 counts and the bound is 0.06. The first level starts at 0, where the pixel
      // rule would allow nothing, so only its tolerance counts.
      const double bound = kChord + (near > 0 ? std::min(allowed, near / 300.0) : allowed);
      // Both directions are needed: a level that lost a part of the solid may be near the original
      // everywhere, while the original isn't near the level.
      EXPECT_LE(distance(original, patch, 1), bound) << near;
      EXPECT_LE(distance(patch, original, 2), bound) << near;
    }
    EXPECT_GE(level, 5);
  }
}

// ---- Which levels there are

namespace {

// A block with 48 triangles and a diagonal of 3 metres. It comes with a coarser level.
void addBlock(LodFile* file) {
  TestMesh mesh;
  addCube(&mesh, 2, false);
  dglFace* face = file->addFace();
  forEachTriangle(mesh.octree, [&](const dotTriangle* t) {
    auto corners = cornersOf(t);
    // Stretching the sides to 2, 1 and 2 metres gives the diagonal sqrt(4 + 1 + 4) = 3, and so the
    // radius of 1.5 in the expected distances.
    for (dmdVector& p : corners) p = {2 * p.x, p.y, 2 * p.z};
    file->addTriangle(face, corners, nullptr, false);
  });
  const dotTriangle* first = dotOctreeGetFirstTriangle(file->octree(), 0);
  // This level of a single triangle begins at 10 and has no far end. It appears as "10--1 1t"
  // where no levels are made, and must be gone where a profile makes new ones.
  dotGroup* coarse = dvfAssemblyAddFaceLodGroup(file->get(), (*file)->top, face, 10, -1);
  dotGroupAddTriangle(file->octree(), coarse, first->corners[0], first->corners[1],
                      first->corners[2]);
}

// Returns each level as "1.75-2.5 12t": near and far distance, and the number of triangles, lines
// and points.
std::string levelsOf(const dotOctree* octree) {
  std::string text;
  for (float distance = dotOctreeGetFirstLodDistance(octree); distance != kLodNone;
       distance = dotOctreeGetNextLodDistance(octree, distance)) {
    // Groups with the same near distance can end at different ones. The set sorts these and lists
    // each once, so "0--1-2" means that some groups have the far distance -1, which is no end, and
    // others 2.
    std::set<float> ends;
    int points = 0;
    forEachGroup(octree, [&](const dotGroup* group) {
      if (group->lod->nearDist != distance) return;
      ends.insert(group->lod->farDist);
      for (const dotPoint* point = group->points; point; point = point->next) points++;
    });
    std::ostringstream level;
    level << distance;
    for (const float end : ends) level << "-" << end;
    const auto count = [&](uint32_t number, const char* unit) {
      if (number) level << " " << number << unit;
    };
    count(dotOctreeCountTriangles(octree, distance), "t");
    count(dotOctreeCountLines(octree, distance), "l");
    count(points, "p");
    text += (text.empty() ? "" : ", ") + level.str();
  }
  return text;
}

}  // namespace

TEST(dvfLods, FollowTheProfile) {
  // A copy saves nothing, so lodPerc must be 0 for it to be kept. Cases append their own settings,
  // and a key that is repeated, such as lodType1=0, counts with its later value.
  const std::string copies =
      "lodType0=1 lodType1=1 lodType2=1 lodType3=1 lodType4=1 lodType5=1 "
      "lodPerc1=0 lodPerc2=0 lodPerc3=0 lodPerc4=0 lodPerc5=0 ";
  // In the first case the default distances 0.25, 0.5, 1, 2 and 4 become 1.75, 2, 2.5, 3.5 and
  // 5.5. The default maxLPF allows four levels, so those at 2 and 3.5 are dropped. Where lodPerc2
  // is 75, the copy at 1.75 saves nothing and is dropped, while 12 of 48 triangles save just the
  // 75 percent that level 2 needs. Boxes and the distance where nothing is drawn get the radius
  // added too: a nothMinDt of 0.75 ends the last level at 2.25.
  const struct {
    const char* name;
    std::string settings;
    // A level at 0.25 in the profile begins at 1.75, because the radius of 1.5 is added.
    const char* levels;
  } cases[] = {
      {"of six levels four stay", copies, "0-1.75 48t, 1.75-2.5 48t, 2.5-5.5 48t, 5.5--1 48t"},
      {"a copy saves too little", "lodType0=1 lodType1=1 lodNo=2", "0--1 48t"},
      {"reduced from the first level on", "lodNo=1", "0--1 12t"},
      {"a dropped level is the start of the next one", "lodType0=1 lodType1=1 lodPerc2=75 lodNo=3",
       "0-2 48t, 2--1 12t"},
      {"nothing from a distance", copies + "nothScrn=1e6 nothMaxSz=5 nothMinDt=0.75",
       "0-1.75 48t, 1.75-2 48t, 2-2.25 48t"},
      {"nothing beyond the last level", copies + "lodNo=2 nothScrn=1e6 nothMaxSz=5 nothMinDt=0.75",
       "0-1.75 48t, 1.75-2.25 48t"},
      {"nothing as a level", "lodType0=1 lodType1=4", "0-1.75 48t"},
      {"a box from a distance, once", copies + "bboxScrn=1e6 bboxMaxSz=5 bboxMinDt=0.5",
       "0-1.75 48t, 1.75-2 48t, 2--1 12t"},
      {"too large for a box", copies + "lodNo=3 bboxScrn=1e6 bboxMaxSz=2 bboxMinDt=0.25",
       "0-1.75 48t, 1.75-2 48t, 2--1 48t"},
      {"a level where another one is", copies + "lodNo=3 lodDist1=0", "0-2 48t, 2--1 48t"},
      {"left as it is", "lodNo=1 lodType0=0", "0--1 48t"},
      {"only the first one left as it is", "lodType0=0 lodNo=2", "0-1.75 48t, 1.75--1 12t"},
      {"the second one the same as before", copies + "lodNo=3 lodType1=0", "0-2 48t, 2--1 48t"},
      {"a box behind the last level", copies + "lodNo=2 bboxScrn=1e6 bboxMaxSz=5 bboxMinDt=3",
       "0-1.75 48t, 1.75-4.5 48t, 4.5--1 12t"},
      {"nothing before there could be a box",
       copies + "lodNo=1 bboxScrn=1e6 bboxMaxSz=5 bboxMinDt=3 nothScrn=1e6 nothMaxSz=5 nothMinDt=2",
       "0-3.5 48t"},
  };
  for (const auto& c : cases) {
    // The first level is once gathered in the body and once left at the faces, which is the
    // default. The levels must be the same in both cases.
    for (const char* location : {" lodLocn0=0", ""}) {
      SCOPED_TRACE(c.name);
      SCOPED_TRACE(location);
      LodFile file;
      addBlock(&file);
      file.makeLevels(c.settings + location, true, true);
      EXPECT_EQ(levelsOf(file.octree()), c.levels);
      EXPECT_EQ(meshFault(file.octree()), "");
    }
  }
}

// Seen from afar, the edges of a solid are within its box.
TEST(dvfLods, EdgesGetNoBoxOfTheirOwn) {
  LodFile file;
  addBlock(&file);
  const dotTriangle* first = dotOctreeGetFirstTriangle(file.octree(), 0);
  dotVertex* ends[] = {first->corners[0], first->corners[1]};
  dvfAssemblyAddMeshPolyline(file.get(), file->top, 2, ends);
  // The box begins at 0.25 + 1.5 = 1.75, where the second level would. Its 12 triangles replace
  // the line too.
  file.makeLevels("lodNo=2 lodType0=1 bboxScrn=1e6 bboxMaxSz=5 bboxMinDt=0.25", true, true);
  EXPECT_EQ(levelsOf(file.octree()), "0-1.75 48t 1l, 1.75--1 12t");
}

// A product as a single shape has bodies that lie far apart.
TEST(dvfLods, DependOnTheSizeWithAllBodiesInPlace) {
  LodFile file;
  addBlock(&file);
  // These are the diagonal elements of the 4x4 matrix, so the body is drawn at twice its size
  // while its mesh stays as it is. The radius becomes 3, and the level at 0.25 begins at 3.25.
  for (int i : {0, 5, 10}) file->top->shape->bodies->transform[i] = 2;
  file.makeLevels("lodNo=2 lodType0=1 lodType1=1 lodPerc1=0", true, true);
  EXPECT_EQ(levelsOf(file.octree()), "0-3.25 48t, 3.25--1 48t");
}

TEST(dvfLods, WithoutAProfileForThemTheyStay) {
  for (const bool prep : {false, true}) {
    LodFile file;
    addBlock(&file);
    file.makeLevels("", prep, false);
    // Cleaning alone neither removes the level that came with the block nor changes its distances.
    EXPECT_EQ(levelsOf(file.octree()), "0--1 48t, 10--1 1t");
  }
}

// Annotations and points have no counterpart in the coarser levels, so they must stay visible.
TEST(dvfLods, AnnotationsAndPointsStayVisible) {
  LodFile file;
  addBlock(&file);
  const dotTriangle* first = dotOctreeGetFirstTriangle(file.octree(), 0);
  // The line gets a set of its own, which belongs to no face, curve or body, and is to be visible
  // from 0 on without an end.
  dotLodSet* set = dotLodSetCreate();
  dotOctreeAddLodSet(file.octree(), set);
  dotGroup* group = dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, -1, nullptr), nullptr, 0);
  dotGroupAddLine(file.octree(), group, first->corners[0], first->corners[1]);
  file.makeLevels("lodType0=1 lodType1=1 lodPerc2=75 lodNo=3", true, true);
  // The line keeps the far distance -1 while the block's first level now ends at 2, hence the two
  // ends.
  EXPECT_EQ(levelsOf(file.octree()), "0--1-2 48t 1l, 2--1 12t");

  LodFile points;
  const float at[3] = {1, 2, 3};
  dvfAssemblyAddMeshPoint(
      points.get(), points->top,
      dvfAssemblyAddVertex(points.get(), points->top, 0, at, nullptr, nullptr, nullptr));
  points.makeLevels("", true, true);
  EXPECT_EQ(levelsOf(points.octree()), "0--1 1p");
}

// Letters are much smaller than what a level may change on a surface.
TEST(dvfLods, LettersKeepTheirForm) {
  LodFile file;
  addBlock(&file);
  dvfMarkup* markup = dvfMarkupCreatePlanar(file->top->shape);
  dotLod* lod = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, true);
  dotGroup* group = dotLodGetGroup(lod, nullptr, 0);
  dotVertex* corners[5];
  for (int i = 0; i < 5; i++) {
    // A zigzag with steps of 0.1 millimetres, a hundredth of the chord height. If it were reduced
    // like a surface's edges, it could shrink to a single line.
    const float place[3] = {0.0001f * i, 0.0001f * (i % 2), 5};
    corners[i] = dotOctreeAddVertex(file.octree(), 0, place, nullptr, nullptr, nullptr);
  }
  dotGroupAddPolyline(file.octree(), group, 5, corners);
  dvfAssemblyAddAnnotation(file.get(), file->top, markup);
  file.makeLevels("lodNo=1", true, true);
  EXPECT_EQ(dotGroupCountLines(group), 4);
  EXPECT_EQ(lod->nearDist, 0);
}

// Without a chord height every triangle would count as small.
TEST(dvfPrepare, SparesMeshesWithoutAChordHeight) {
  LodFile file;
  addBlock(&file);
  // Runs without a profile, to fill the recipe and the limits. The block isn't changed by it.
  file.makeLevels("", false, false);
  file.set("adapter/prep", "standard");
  dvfFileReadLodSettings(file.get());
  // This must follow makeLevels, which reads the tolerance from the recipe and would set the chord
  // height again.
  dvfSetMaxChordHeight(&file->limits, 0);
  dvfAssemblyGenerateLods(file.get(), file->top);
  EXPECT_EQ(levelsOf(file.octree()), "0--1 48t, 10--1 1t");
}

TEST(dvfLods, AMissingProfileIsTold) {
  LodFile file;
  file.set("adapter/prep", "none");
  file.set("adapter/lod", "nope");
  testing::internal::CaptureStderr();
  dvfFileReadLodSettings(file.get());
  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_NE(log.find("There is no profile \"lod/nope\" in the recipe ["), std::string::npos);
  // The name "none" asks for no profile, so only the misspelt one may be reported.
  EXPECT_EQ(log.find("prep"), std::string::npos);
}

// Meshes of repeated, flat, huge and tiny triangles, many of them at one edge, in several faces.
TEST(dvfLods, AreMadeOfAnything) {
  constexpr double kPlaces[] = {0, 0.001, 1, 1.00001, 2, 1e-5, 1e-30, 1e15};
  for (uint32_t seed = 1; seed <= 100; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // Three of four seeds use the first six values, and each fourth also the extreme ones, 1e-30
    // and 1e15. So few values make repeated corners, shared edges and flat triangles frequent.
    const auto place = [&] { return kPlaces[random() % (seed % 4 ? 6 : 8)]; };
    LodFile file;
    dglFace* faces[] = {file.addFace(), file.addFace(), file.addFace()};
    for (int i = 5 + random() % 150; i > 0; i--) {
      std::array<dmdVector, 3> corners;
      for (dmdVector& p : corners) p = {place(), place(), place()};
      // All normals point up, whatever the triangle's direction is, so many contradict the
      // winding.
      const dmdVector up(0, 0, 1), normals[3] = {up, up, up};
      file.addTriangle(faces[random() % 3], corners, seed % 2 ? normals : nullptr, false);
    }
    // Two of three seeds keep levels that save nothing. The others gather the first level in the
    // body and also ask for a box.
    file.makeLevels(seed % 3 ? "lodPerc1=0 lodPerc2=0 lodPerc3=0" : "lodLocn0=0 bboxScrn=1e6", true,
                    true);
    EXPECT_EQ(meshFault(file.octree(), true), "");
  }
}

TEST(dvfLods, AreCountedInTables) {
  LodFile file;
  addBlock(&file);
  testing::internal::CaptureStderr();
  dpgProcessVerbosity = DPG_VERBOSITY_LOD_STATISTICS;
  file.makeLevels("lodNo=3 lodType0=1 lodDist2=1234.56789", true, true);
  // The second run on the same shape counts as another file. It starts from the levels of the
  // first run and must find the same numbers, so the totals are twice those of one table: 96, 24
  // and 24.
  dvfAssemblyGenerateLods(file.get(), file->top);
  dvfFilePrintLodTotals(file.get());
  // The verbosity is global, so it is reset for the tests that follow.
  dpgProcessVerbosity = 0;
  const std::string tables = testing::internal::GetCapturedStderr();
  // The third level saves nothing over the second and is dropped, so there are 2 lods, but it
  // keeps its column. Its distance has six digits from %g and just fits the seven characters of a
  // cell.
  EXPECT_THAT(tables, testing::StartsWith(R"(File [<drawing>] optimised to 2 lods
Lod number  |      1 |      2 |      3 |
Distance    |      0 |   0.25 |1234.57 |
------------+--------+--------+--------+
# Triangles |     48 |     12 |     12 |
# Lines     |      0 |      0 |      0 |
Percentage  |  100.0 |   25.0 |   25.0 |
)"));
  EXPECT_THAT(tables, testing::EndsWith(R"(Total lod generation statistics for 2 files
Lod number  |      1 |      2 |      3 |
Distance    |      0 |   0.25 |1234.57 |
------------+--------+--------+--------+
# Triangles |     96 |     24 |     24 |
# Lines     |      0 |      0 |      0 |
Percentage  |  100.0 |   25.0 |   25.0 |
)"));
}
