#include "converter/models/inheritance.h"

#include <algorithm>
#include <cstdio>
#include <deque>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/units.h"
#include "converter/models/datum_label.h"
#include "converter/models/feature_tree.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"

namespace {

constexpr size_t kMaxDepth = 10;

// All models that features insert into a model (inheritance features). The list grows while it is
// processed, because the inserted models may contain such features themselves.
struct Inheritances {
  std::deque<dtarnInheritance> list;  // a deque, so pointers to the elements remain valid
};

// A feature can insert a model into another one, which may itself be inserted into a third. Returns
// all these insertions, the outermost first and `inheritance` itself last.
std::vector<const dtarnInheritance*> chainOf(const dtarnInheritance* inheritance) {
  std::vector<const dtarnInheritance*> chain;
  for (; inheritance; inheritance = inheritance->enclosing) chain.push_back(inheritance);
  std::reverse(chain.begin(), chain.end());
  return chain;
}

// A feature has inserted the inherited model into another one. Reads the transform that places it
// in the converted model. If the host fails, the inherited model gets the same transform as the
// model into which it was inserted.
void readTransform(const dtarnModel* model, dtarnInheritance* inheritance) {
  std::vector<int> ids;
  for (const dtarnInheritance* at : chainOf(inheritance)) ids.push_back(at->feature.id);
  ZemAsmcomppath path = {};
  int status = ZemAsmcomppathInit(model->model, ids.data(), static_cast<int>(ids.size()), &path);
  if (status == 0) status = ZemAsmcomppathTrfGet(&path, 1, inheritance->transform);
  if (status == 0) return;
  dpgWarning(1, "Failed to get nested Inheritance Feature transform (err = %d)\n", status);
  const double* around = inheritance->enclosing ? inheritance->enclosing->transform : dmdIdentity;
  std::copy(around, around + 16, inheritance->transform);
}

// Sets the prefix for the ids of all items in the inherited model, such as "F12_F34_". It names the
// features by which models were inserted into one another, the outermost first. Also finds the last
// of these features in the feature tree, because the features of the inherited model are added
// below it.
void setPrefix(dtarnModel* model, const dtarnInheritance* inheritance) {
  model->itemIdPos = 0;
  for (const dtarnInheritance* at : chainOf(inheritance)) {
    const size_t room = sizeof model->itemIdBuffer - static_cast<size_t>(model->itemIdPos);
    char* end = model->itemIdBuffer + model->itemIdPos;
    const int length = snprintf(end, room, "F%d", at->feature.id);
    model->inheritanceFeature = dtarnModelFindFeature(model, model->itemIdBuffer);
    end[length] = '_';
    end[length + 1] = '\0';
    model->itemIdPos += length + 1;
  }
}

// While an object of this class exists, an inherited model (one that a feature inserts into the
// current model) is the one that is converted, with its own unit of length. The destructor makes
// the model around it the converted one again.
class VariantScope {
 public:
  VariantScope(dtarnFile* job, dtarnInheritance* inheritance)
      : model_(job->model),
        base_(std::exchange(model_->model, inheritance->model)),
        unit_(job, inheritance->model),
        textHeight_(model_->textHeight),
        noteFlag_(std::exchange(model_->noteFlag, 0)) {
    std::copy(model_->outline, model_->outline + 6, outline_);
    setPrefix(model_, inheritance);
    model_->variant = inheritance;
    std::copy(inheritance->transform, inheritance->transform + 16, model_->placement);
    // The host's transform leads into the unit of the model around it. Here the result stays in the
    // inherited model's own unit, in which the host also gives the heights of texts.
    dmdMatrixScale(model_->placement, 1 / unit_.relative());
    model_->placed = !dmdMatrixIsIdentity(model_->placement);
  }
  VariantScope(const VariantScope&) = delete;
  VariantScope& operator=(const VariantScope&) = delete;
  ~VariantScope() {
    model_->model = base_;
    model_->textHeight = textHeight_;
    model_->noteFlag = noteFlag_;
    if (noteFlag_) std::copy(outline_, outline_ + 6, model_->outline);
    model_->variant = nullptr;
    model_->placed = false;
    model_->inheritanceFeature = nullptr;
    model_->itemIdPos = 0;
    model_->itemIdBuffer[0] = '\0';
  }

 private:
  dtarnModel* model_;
  ZemMdl base_;
  dtarnUnitScope unit_;
  double textHeight_;
  int32_t noteFlag_;
  double outline_[6];
};

void convertInherited(dtarnFile* job, dtarnInheritance* inheritance) {
  constexpr struct {
    const char* name;
    int (*run)(dtarnFile* job);
  } passes[] = {
      {"dtarnModelConvertTolerance", dtarnModelConvertTolerance},
      {"dtarnModelConvertSurfaceFinish", dtarnModelConvertSurfaceFinish},
      {"dtarnModelConvertNote", dtarnModelConvertNote},
      {"dtarnModelConvertFeature", dtarnModelConvertFeature},
      {"dtarnModelConvertDimension", dtarnModelConvertDimension},
      {"dtarnModelConvertSetDatumTag", dtarnModelConvertSetDatumTag},
      {"dtarnModelAssociateAttachedGtols", dtarnModelAssociateAttachedGtols},
  };
  dtarnModel* model = job->model;
  model->datumCurves.clear();
  model->annotationRecords = {};
  model->record<dtarnDatumGtols>() = {};
  readTransform(model, inheritance);

  const VariantScope scope(job, inheritance);
  double textHeight = 0;
  const int status = ZemSolidDefaulttextheightGet(inheritance->model, &textHeight);
  if (status == 0) {
    model->textHeight = textHeight;
  } else {
    dpgWarning(1,
               "ZemSolidDefaulttextheightGet failed in dtarnFileConvertInheritanceFeature (err = "
               "%d)\n",
               status);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "IF %d text height %g, xform: %d\n",
             inheritance->feature.id, model->textHeight, model->placed);
  for (const auto& pass : passes) {
    if (pass.run(job) == 0) continue;
    dpgWarning(1, "%s returned a general error while converting InhFeat %d\n", pass.name,
               inheritance->feature.id);
  }
}

}  // namespace

void dtarnFileRememberInheritance(dtarnFile* job, const ZemFeature* feature) {
  dtarnModel* model = job->model;
  ZemMdl inherited = nullptr;
  const int status = ZemVariantfeatMdlGet(feature, &inherited);
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1,
               "Annotations, datums and welds that feature %d of %s inherits are missing (err = "
               "%d)\n",
               feature->id, model->fileName.c_str(), status);
  }
  if (status != 0 || !inherited) return;
  if (chainOf(model->variant).size() >= kMaxDepth) {
    dpgWarning(1, "More than 10 levels of Inheritance not handled currently\n");
    return;
  }
  model->record<Inheritances>().list.push_back({model->variant, *feature, inherited, {}});
}

int dtarnModelConvertInherited(dtarnFile* job) {
  std::deque<dtarnInheritance>& list = job->model->record<Inheritances>().list;
  for (size_t i = 0; i < list.size(); i++) convertInherited(job, &list[i]);
  return 0;
}
