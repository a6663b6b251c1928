// A small plug-in that tests the program in this folder. It loads the model that the option "probe"
// names, prints what it sees, and reports whether that succeeded, as the converter does for its
// jobs (conversions). It calls the program's functions in the same way as the converter.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <string>

#include "converter/client/client.h"
#include "converter/client/host.h"

namespace {

std::string option(const char16_t* name) {
  char16_t value[ZEM_PATH_SIZE];
  char text[3 * ZEM_PATH_SIZE] = "";
  if (ZemConfigoptGet(name, value) == ZEM_TK_NO_ERROR) ZemWstringToString(text, value);
  return text;
}

struct Sum {
  ZemAsmcomppath path;
  int faces = 0;
  double volume = 0;  // right only when every triangle has the right direction
  double low[3] = {HUGE_VAL, HUGE_VAL, HUGE_VAL};
  double high[3] = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
};

int addFace(ZemSurface surface, int, void* data) {
  auto sum = static_cast<Sum*>(data);
  double m[16];
  ZemTessellationInput input;
  ZemTessellation tessellation;
  ZemPoint3d *points, *normals;
  ZemTriangle* triangles;
  int pointCount, triangleCount;
  ZemAsmcomppathTrfGet(&sum->path, 1, m);
  ZemSurfacetessellationinputAlloc(&input);
  ZemSurfaceTessellationGet(surface, input, &tessellation);
  ZemTessellationVerticesGet(tessellation, &points);
  ZemTessellationNormalsGet(tessellation, &normals);
  ZemTessellationFacetsGet(tessellation, &triangles);
  ZemArraySizeGet(points, &pointCount);
  ZemArraySizeGet(triangles, &triangleCount);
  for (int i = 0; i < pointCount; i++) {
    ZemPoint3d p;
    memcpy(p, points[i], sizeof(p));
    for (int k = 0; k < 3; k++) {
      points[i][k] = p[0] * m[k] + p[1] * m[4 + k] + p[2] * m[8 + k] + m[12 + k];
      sum->low[k] = std::min(sum->low[k], points[i][k]);
      sum->high[k] = std::max(sum->high[k], points[i][k]);
    }
  }
  for (int i = 0; i < triangleCount; i++) {
    const double* a = points[triangles[i][0]];
    const double* b = points[triangles[i][2]];  // triangles of the interface run clockwise
    const double* c = points[triangles[i][1]];
    sum->volume += (a[0] * (b[1] * c[2] - b[2] * c[1]) + a[1] * (b[2] * c[0] - b[0] * c[2]) +
                    a[2] * (b[0] * c[1] - b[1] * c[0])) /
                   6;
  }
  sum->faces++;
  ZemArrayFree(&points);
  ZemArrayFree(&normals);
  ZemArrayFree(&triangles);
  ZemTessellationFree(tessellation);
  ZemSurfacetessellationinputFree(input);
  return 0;
}

int addModel(ZemMdl model, Sum* sum);

int addComponent(const ZemFeature* feature, int, void* data) {
  auto sum = static_cast<Sum*>(data);
  int type;
  ZemMdl model;
  ZemFeatureTypeGet(feature, &type);
  if (type != ZEM_FEAT_COMPONENT) return 0;
  sum->path.ids[sum->path.count++] = feature->id;
  if (ZemAsmcompMdlGet(feature, &model) == ZEM_TK_NO_ERROR) {
    addModel(model, sum);
  } else {
    printf("%d isn't loaded\n", feature->id);
  }
  sum->path.count--;
  return 0;
}

int addModel(ZemMdl model, Sum* sum) {
  if (int status = ZemSolidSurfaceVisit(model, addFace, nullptr, sum)) return status;
  return ZemSolidFeatVisit(model, addComponent, nullptr, sum);
}

bool probeModel(const std::string& name) {
  char16_t wide[ZEM_PATH_SIZE];
  ZemMdl model;
  size_t dot = name.find('.');
  int type = name.substr(dot) == ".asm" ? ZEM_MDL_ASSEMBLY : ZEM_MDL_PART;
  int status =
      ZemMdlnameRetrieve(ZemStringToWstring(wide, name.substr(0, dot).c_str()), type, &model);
  if (status != ZEM_TK_NO_ERROR) {
    printf("status %d\n", status);
    return false;
  }
  Sum sum = {};
  sum.path.owner = model;
  addModel(model, &sum);
  ZemPoint3d corners[2];
  ZemSolidOutlineGet(model, corners);
  printf("%d faces, volume %g\n", sum.faces, sum.volume);
  printf("box %g %g %g to %g %g %g\n", sum.low[0], sum.low[1], sum.low[2], sum.high[0], sum.high[1],
         sum.high[2]);
  printf("outline %g %g %g to %g %g %g\n", corners[0][0], corners[0][1], corners[0][2],
         corners[1][0], corners[1][1], corners[1][2]);
  ZemMdlEraseAll(model);
  ZemMdl* rest;
  int count;
  if (ZemSessionMdlList(ZEM_MDL_UNUSED, &rest, &count) == 0) printf("%d models left\n", count);
  return true;
}

int run(int, void*) {
  bool isGood = probeModel(option(u"probe"));
  if (option(u"keep") == "yes") {
    char* text;
    ZemHostDisplaydatecodeGet(&text);
  }
  if (option(u"silent") != "yes") {
    ZemTrailfileCommentWrite(isGood ? u"probe ended, 1 jobs, 0 failed"
                                    : u"probe ended, 1 jobs, 1 failed");
  }
  zem_term();
  return 0;
}

}  // namespace

int user_initialize(int, void*, const char* version, const char*, char16_t*) {
  int command, release;
  printf("version %s, release %d\n", version, get_host_release(&release) == 0 ? release : -1);
  ZemCmdActionAdd("PROBE", run, 5, nullptr, 1, 1, &command);
  ZemMacroLoad(u"~ Command `PROBE`;");
  printf("started\n");
  return 0;
}

void user_terminate() { printf("terminated\n"); }
