// Converts the pipelines of an assembly: the mesh of each pipeline, and the names of the items that
// it connects.
#include <algorithm>
#include <string>
#include <unordered_set>
#include <utility>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/models/attributes.h"
#include "converter/models/face.h"
#include "converter/models/face_texture.h"
#include "converter/models/feature.h"
#include "converter/models/node_scope.h"
#include "converter/models/parameters.h"
#include "converter/models/passes.h"
#include "converter/models/tessellation_input.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

constexpr char kPipelineGroup[] = "Pipeline Parameters";

const char* typeName(int type) {
  switch (type) {
    case ZEM_PIPE_FITTING:
      return "PIPE_FITTING";
    case ZEM_PIPE_CSYS:
      return "CSYS";
    case ZEM_PIPE_POINT:
      return "POINT";
    case ZEM_PIPE_SEGMENT:
      return "PIPE_SEGMENT";
    default:
      return "UNDEFINED";
  }
}

// Adds the items to which one end of a pipeline is connected to the attribute group. `prefix` is
// this end, "FROM" or "TO". A single item gives the attributes "FROM" and "FROM_TYPE"; several are
// numbered, as in "FROM-1" and "FROM-1_TYPE". `pipeline` is an id for the log.
void dtarnFileAddPipelineConnections(dtarnFile* job, int32_t pipeline, dvfAttributeGroup* group,
                                     const char* prefix,
                                     const dtarnHostArray<ZemPipelineConnection>& connections) {
  for (int i = 0; i < connections.count; i++) {
    const ZemPipelineConnection& connection = connections.data[i];
    const std::string name = dtarnNarrow(connection.name);
    if (name == "UNDEFINED") continue;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PIPE,
               "Got Pipe id [%d] %s-Connection Parameter Name[%s] type [%d]\n", pipeline, prefix,
               name.c_str(), connection.type);
    std::string key = prefix;
    if (connections.count > 1) key += "-" + std::to_string(i + 1);
    dvfAttributeGroupAddValue(job->file, group, key.c_str(), name.c_str());
    dvfAttributeGroupAddValue(job->file, group, (key + "_TYPE").c_str(), typeName(connection.type));
  }
}

// Writes what a pipeline connects onto the current node, which is the pipeline's own if `hasNode` is
// true. All pipelines of an assembly would replace each other's connections on the assembly's node,
// so a warning takes their place there, once in a job.
void addConnections(dtarnFile* job, const ZemModelitem* pipeline, bool hasNode) {
  const dtarnModel* model = job->model;
  dtarnHostArray<ZemPipelineConnection> from, to;
  const int status = ZemPipelineConnectionsGet(pipeline, &model->path, &from.data, &to.data);
  if (status != 0 || !from.measure() || !to.measure()) {
    if (status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1, "What pipeline %d of %s connects isn't known (err = %d)\n", pipeline->id,
                 model->fileName.c_str(), status);
    }
    return;
  }
  if (!hasNode) {
    const bool isEmpty = from.count == 0 && to.count == 0;
    if (isEmpty || std::exchange(dtarnState.lostConnectionsAreTold, true)) return;
    dpgWarning(1,
               "What pipelines connect is missing, such as those of %s: attrFlag/Pipeline=16 makes "
               "them components, which can tell\n",
               model->fileName.c_str());
    return;
  }
  dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(model->node, kPipelineGroup);
  dtarnFileAddPipelineConnections(job, pipeline->id, group, "FROM", from);
  dtarnFileAddPipelineConnections(job, pipeline->id, group, "TO", to);
  dtarnAttachGroup(model->node, group, kPipelineGroup);
}

// Gets the mesh of a pipeline from the host. Returns false after a warning if there is none.
bool readMesh(const ZemModelitem* pipeline, ZemTessellationInput input, dtarnMesh* mesh) {
  ZemTessellation tessellation = nullptr;
  const int status = ZemPipelineTessellationGet(pipeline, input, &tessellation);
  if (status != 0 || !tessellation) {
    dpgWarning(1, "Failed to Tessellate Pipeline [%d] [err=%d]\n", pipeline->id, status);
    return false;
  }
  const bool isComplete = mesh->read(tessellation, false);
  ZemTessellationFree(tessellation);
  if (isComplete && !mesh->isEmpty()) return true;
  dpgWarning(
      1, "Failed to get Pipeline Tessellation, pointCount or facetCout is less than 1 [%d,%d]\n",
      mesh->vertices.count, mesh->triangles.count);
  return false;
}

// Makes the component of a pipeline the current node. `taken` has the components of the assembly's
// earlier pipelines, which can have the same name.
void setLevel(dtarnFile* job, const ZemModelitem* pipeline, int number,
              std::unordered_set<const dvfAssembly*>* taken) {
  dtarnModel* model = job->model;
  char16_t label[ZEM_NAME_SIZE] = {};
  const std::string name = ZemPipelineLabelGet(pipeline, label) == 0
                               ? dtarnNarrow(label)
                               : model->modelName + "_" + std::to_string(number);
  std::string level = name;
  std::replace(level.begin(), level.end(), '/', '_');  // a '/' would make two components
  const int32_t attribute = job->attributes[DTARN_ATTR_PIPELINE];
  dvfFileSetAttributeValue(job->file, attribute, level.c_str());
  dvfAssembly* node = dvfAssemblyCreateLevelPath(job->file, model->node);
  dvfFileSetAttributeValue(job->file, attribute, name.c_str());
  // The recipe can give pipelines a component of another name, which they share.
  const std::string shown = dpgEmptyIfNull(node->name);
  const bool isShared = node == model->node || !shown.ends_with(level);
  if (!isShared && !taken->insert(node).second) {
    taken->insert(node = dvfAssemblyCreateNamesake(node));
  }
  model->node = node;
  if (isShared || level == name) return;
  dvfAssemblySetName(node, (shown.substr(0, shown.size() - level.size()) + name).c_str());
}

// Returns the appearance with the pipeline's own colour, or null if it has none.
dappAppearance* ownAppearance(dtarnFile* job, const ZemModelitem* pipeline) {
  ZemColor colour = {};
  const int status = ZemPipelineColorGet(pipeline, &colour);
  if (status == 0) return dtarnColourAppearanceGet(job, &colour);
  if (status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "The colour of pipeline %d of %s is missing (err = %d)\n", pipeline->id,
               job->model->fileName.c_str(), status);
  }
  return nullptr;
}

void convertPipeline(dtarnFile* job, const ZemModelitem* pipeline, int number,
                     ZemTessellationInput input, std::unordered_set<const dvfAssembly*>* taken) {
  dvconProgressUpdate();
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE, "Proccessing PipeLine [%d]\n",
             pipeline->id);
  dtarnMesh mesh;
  if (!readMesh(pipeline, input, &mesh)) return;
  dappAppearance*& appearance = job->file->context.appearance;
  appearance = dtarnFileAddSurfaceColour(job, dtarnModelPaint(job->model).get());
  if (!appearance) appearance = ownAppearance(job, pipeline);
  if (!appearance) appearance = dtarnFileAddSurfaceColour(job, dtarnModelLook(job->model).get());
  const dtarnNodeScope scope(job->model);
  if (dtarnAttributeFlags(job, DTARN_ATTR_PIPELINE) != 0) setLevel(job, pipeline, number, taken);
  dglFace* face = dvfAssemblyAddFaceWithLoops(job->file, job->model->node, nullptr, nullptr);
  dtarnFileAddMesh(job, face, "Pipeline", pipeline->id, &mesh);
  addConnections(job, pipeline, job->model->node != scope.node());
}

int dtarnFileConvertPipelines(dtarnFile* job) {
  const dtarnModel* model = job->model;
  dtarnHostArray<ZemModelitem> pipelines;
  int status = ZemAssemblyPipelinesCollect(model->model, &pipelines.data);
  if (status == ZEM_TK_E_NOT_FOUND) return 0;
  if (status != 0 || !pipelines.measure()) {
    return dpgError(56228, 1, "Failed to collect pipes from [%s], [%d]\n", model->modelName.c_str(),
                    status);
  }
  dtarnTessellationInput input;
  if (input.allocate() != 0) {
    return dpgError(56228, 1, "Failed to allocate ZemSurfacetessellationinput\n");
  }
  // The value 0 makes the host use the same accuracy as for drawing pipelines on the screen.
  ZemSurfacetessellationinputAnglecontrolSet(input.handle, 0);
  ZemSurfacetessellationinputChordheightSet(input.handle, 0);
  ZemSurfacetessellationinputStepsizeSet(input.handle, 0);
  ZemSurfacetessellationinputUvprojectionSet(input.handle, 0, nullptr);
  dtarnFileLeaveFeature(job);
  if (!dtarnFileTakesSolid(job)) return 0;
  job->file->context.bodyKind = DVF_BODY_SOLID;
  std::unordered_set<const dvfAssembly*> taken;
  for (int i = 0; i < pipelines.count; i++) {
    convertPipeline(job, &pipelines.data[i], i, input.handle, &taken);
    dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_PIPELINE]);
  }
  return 0;
}

}  // namespace

// Converts the pipelines of the current assembly if the recipe asks for them. Always returns 0: if
// the pipelines can't be converted, the model is written without them.
int dtarnModelConvertPipelines(dtarnFile* job) {
  if (drcpFileGetInteger(job->file->recipe->adapter, "convPipelines", 0) != 0 &&
      dtarnThickPipesEnable() == 0) {
    dtarnFileConvertPipelines(job);
  }
  return 0;
}
