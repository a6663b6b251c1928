#include "converter/drawings/drawing.h"

#include <algorithm>
#include <string>
#include <unordered_set>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/drawings/pdf.h"
#include "converter/drawings/plot.h"
#include "converter/drawings/sheet_file.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/passes.h"
#include "driver/dvcon/command.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/source.h"

namespace {

void describe(dtarnFile* job) {
  constexpr uint8_t kDrawingIcon = 29;
  dvfAssembly* node = job->model->node;
  dvfFileSetAttributeValue(job->file, job->attributes[DTARN_ATTR_DRAWING],
                           dtarnNameWithoutVersion(job->model->fileName).c_str());
  dpgAttrListCopy(&node->attributes, &job->file->attributeLists[0]);
  dtarnModelSetUserParameters(job);
  node->iconCode = kDrawingIcon;
}

// ---- Models that the drawing shows

struct ShownModel {
  std::string name, file, place, instance;
  bool isOlder = false;      // see dtarnFileIsOlderVersion
  size_t contentsCount = 0;  // number of different models in an assembly, see countContents
};

// The host calls this function for each feature of an assembly. Adds the model of a component, and
// all models in it, to `data`, a set of models.
int addContents(const ZemModelitem* feature, int, void* data) {
  return dtarnVisitAnswer([=] {
    ZemMdl model = nullptr;
    if (dtarnIsComponent(feature) && ZemAsmcompMdlGet(feature, &model) == 0 && model &&
        static_cast<std::unordered_set<ZemMdl>*>(data)->insert(model).second) {
      ZemSolidFeatVisit(model, addContents, nullptr, data);
    }
  });
}

// Returns how many different models an assembly contains, at any depth. The result is always
// greater than that for an assembly in it, and is 0 for a part.
size_t countContents(ZemMdl model) {
  std::unordered_set<ZemMdl> contents;
  ZemSolidFeatVisit(model, addContents, nullptr, &contents);
  return contents.size();
}

// Stores in `shown` the file and the name of a model that the drawing shows, and the workspace from
// which it comes. Returns false after it has reported that the host can't tell them.
bool describeModel(ZemMdl model, ShownModel* shown) {
  bool isOwn = true;
  if (dtarnObjectGetInfo(model, &shown->file, &shown->place, &isOwn) != 0) {
    dpgError(56220, 1, "Failed to get Drawing model file name\n");
    return false;
  }
  if (!isOwn && dtarnModelFileNameGet(model, &shown->instance) != 0) {
    dpgError(56221, 1, "Failed to get Drawing model instance name\n");
    return false;
  }
  shown->name = dtarnUppered(dtarnModelNameExtGet(model));
  shown->isOlder = shown->place.empty() && dtarnFileIsOlderVersion(shown->file);
  return true;
}

// Adds a model as a child of the drawing's node. The model is converted after the drawing and gets
// output files of its own.
void addModel(dtarnFile* job, const ShownModel& model) {
  monitorDrawing("Adding model \"%s%s%s\" \"%s\" to the conversion list\n", model.file.c_str(),
                 model.instance.empty() ? "" : ":", model.instance.c_str(), model.place.c_str());
  dvfAssembly* child = dvfAssemblyCreate();
  const size_t end = job->stripAssemblyExt ? model.name.rfind('.') : std::string::npos;
  dvfAssemblySetName(child, model.name.substr(0, end).c_str());
  dvfAssemblyAddChild(job->model->node, child);
  dvfAssemblyReferenceLibrary(job->file, child, DVF_SOURCE_SEPARATE, model.file.c_str(),
                              dpgNullIfEmpty(model.place), dpgNullIfEmpty(model.instance), nullptr,
                              nullptr);
}

void addModels(dtarnFile* job) {
  dtarnHostArray<ZemMdl> models;
  const int status = ZemDrawingSolidsCollect(job->model->model, &models.data);
  if (status == ZEM_TK_E_NOT_FOUND) return;
  if (status != 0 || !models.measure()) {
    dpgError(56220, 1, "The models that %s shows are missing (err = %d)\n",
             job->model->fileName.c_str(), status);
    return;
  }
  const bool hasStates = job->file->outputFlags & DVF_OUTPUT_AUTHOR_STATE;
  std::vector<ShownModel> shown;
  for (int i = 0; i < models.count; i++) {
    ShownModel model;
    if (!describeModel(models.data[i], &model)) continue;
    if (hasStates) model.contentsCount = countContents(models.data[i]);
    shown.push_back(model);
  }
  // Each model is converted once. As a component of an assembly it would be converted without its
  // states, so it comes before the assemblies that contain it.
  std::stable_sort(shown.begin(), shown.end(), [](const ShownModel& a, const ShownModel& b) {
    return a.contentsCount < b.contentsCount;
  });
  // A drawing can show an older version of a model, such as "bolt.prt.3" although "bolt.prt.4"
  // exists. The host has the older version only in its memory, and removes it when it loads another
  // model. So these models are converted first.
  std::stable_partition(shown.begin(), shown.end(),
                        [](const ShownModel& model) { return model.isOlder; });
  // The request for a component is one level below the request for the assembly that contains it.
  // But the requests for the models that a drawing shows must be on the same level as that for the
  // drawing.
  const int32_t level = dvconLevelGet();
  dvconLevelSet(level - 1);
  for (const ShownModel& model : shown) addModel(job, model);
  dvconLevelSet(level);
}

// ---- Sheets

// Remembers which sheet of the drawing the host shows. The destructor makes the host show it again.
class CurrentSheet {
 public:
  explicit CurrentSheet(ZemMdl drawing) : drawing_(drawing) {
    if (ZemDrawingCurrentSheetGet(drawing, &number_) != 0) number_ = 0;
  }
  CurrentSheet(const CurrentSheet&) = delete;
  CurrentSheet& operator=(const CurrentSheet&) = delete;
  ~CurrentSheet() {
    if (number_ > 0) ZemDrawingCurrentSheetSet(drawing_, number_);
  }

 private:
  ZemMdl drawing_;
  int number_ = 0;
};

dtarnDrawingFormat readFormat(const dtarnFile* job) {
  if (job->model->fileType != ZEM_MDL_DRAWING) return DTARN_DRAWING_HPGL;
  const int format = drcpFileGetInteger(job->file->recipe->adapter, "outputDXFDrawing", 0);
  if (format >= DTARN_DRAWING_HPGL && format <= DTARN_DRAWING_PDF) {
    return static_cast<dtarnDrawingFormat>(format);
  }
  dpgError(56297, 1, "Invalid drawing output format setting (%d) - Reverting to HPGL\n", format);
  return DTARN_DRAWING_HPGL;
}

bool writeSheets(dtarnFile* job, int count) {
  const CurrentSheet current(job->model->model);
  const dtarnDrawingFormat format = readFormat(job);
  switch (format) {
    case DTARN_DRAWING_HPGL:
      return dtarnDrawingPlot(job, count);
    case DTARN_DRAWING_PDF:
      return dtarnDrawingExportPdf(job, count);
    default:
      return dtarnDrawingExportSheets(job, format, count);
  }
}

}  // namespace

bool dtarnFileConvertDrawing(dtarnFile* job) {
  dpgPrint("\n");
  int count = 0;
  if (int status = ZemDrawingSheetsCount(job->model->model, &count)) {
    dpgError(56324, 1, "Failed to count the sheets of %s (%d)\n", job->model->fileName.c_str(),
             status);
    return false;
  }
  if (count < 1) {
    dpgWarning(1, "Drawing file \"%s\" has no sheets\n", job->model->fileName.c_str());
    return true;
  }
  describe(job);
  const bool bringsModels = job->model->fileType == ZEM_MDL_DRAWING && job->convDrawingModels;
  if (bringsModels) addModels(job);
  if (job->file->outputFlags & DVF_OUTPUT_DRAWING) return writeSheets(job, count);
  const dregNode* adapter = job->file->recipe->adapter;
  const bool areWanted = drcpFileGetInteger(adapter, "outputDrawing", 0);
  if (areWanted && drcpFileGetInteger(adapter, "outputKStel", 1) <= 0) {
    dpgWarning(1, "The sheets of %s are left out: without adapter/outputKStel no file shows them\n",
               job->model->fileName.c_str());
  } else if (!areWanted && !bringsModels) {
    dpgWarning(1, "The sheets of %s are left out: only adapter/outputDrawing=1 writes them\n",
               job->model->fileName.c_str());
  }
  return true;
}
