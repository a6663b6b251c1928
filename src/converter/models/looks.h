// Decides how everything in a product looks. Whoever asks "why is this face red?" finds the answer
// here and in looks.cpp. The first of these that says something decides:
//
// 1. An assembly above the face's model. The outermost comes first. Of what one assembly says, that
//    for the face itself comes first, then that for the deepest component around it, and so on up.
// 2. The face itself.
// 3. Its model.
// 4. The assemblies around the model, the innermost first.
//
// "-vm 400000" behind the folder of ./convert prints for each face who decided.
//
// Where the output keeps this is a second decision, which dtarnComponentTakeLooks makes once for
// each component.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "converter/entry/appearance.h"
#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;

// An appearance that an assembly gives to something below it.
struct dtarnPaint {
  std::vector<int32_t> path;  // ids of the components that lead there; empty for the model itself
  int32_t faceId;             // -1 for everything there
  dtarnItemAppearancePtr look;
};

// How a model and everything below it looks, as far as neither its own faces say so nor the
// structure nodes above it.
struct dtarnLooks {
  // What the assemblies above say. The first entry that fits an item decides.
  std::vector<dtarnPaint> paints;
  // The appearance of the model or, if it has none, of the nearest assembly around it that has one.
  dtarnItemAppearancePtr own;
  // For an assembly whose components are being converted: what it and the assemblies above it say
  // of each component, by the component's id. Paths begin at the component.
  std::unordered_map<int32_t, std::vector<dtarnPaint>> ofComponents;

  bool isEmpty() const { return paints.empty() && !own; }
  // Returns a text that is the same for equal looks and differs for others.
  std::string key() const;
};

// Reads a list of the host that gives appearances to components and faces below an assembly.
std::vector<dtarnPaint> dtarnReadPaints(dtarnFile* job, const ZemAppliedItem* items,
                                        const ZemAppearanceProps* props, int count);
// Returns whether `a` decides how an item looks for which the same assembly also gives `b`.
bool dtarnPaintCovers(const dtarnPaint& a, const dtarnPaint& b);

// Reads the current model's own appearance, and stores it in its node if the output allows that.
void dtarnModelReadLook(dtarnFile* job);

// Where a component of the current assembly is converted.
enum dtarnPlace {
  DTARN_PLACE_SHARED,    // together with other occurrences, if they look the same
  DTARN_PLACE_HERE,      // for this occurrence alone
  DTARN_PLACE_ELSEWHERE  // not by this job
};

// Decides where the output stores what the assemblies above a component say of it: in the structure
// nodes, if all formats of the job can do that, else in the component's triangles. In this case
// `child->looks` isn't empty afterwards, and the component can't be shared with occurrences that
// look different.
void dtarnComponentTakeLooks(dtarnFile* job, dtarnModel* child, dtarnPlace place);

// These functions return the appearance that triangles of the current model get, or null if they
// get none: those of a face, and those of other things without an appearance of their own.
// dtarnModelPaint returns only what the assemblies above the model give all of it, which also
// covers appearances of such things.
dtarnItemAppearancePtr dtarnFaceLook(dtarnFile* job, int32_t faceId);
dtarnItemAppearancePtr dtarnModelLook(const dtarnModel* model);
dtarnItemAppearancePtr dtarnModelPaint(const dtarnModel* model);
