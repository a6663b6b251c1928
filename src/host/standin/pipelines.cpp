// Pipelines: the pipes that connect components of an assembly.

#include "host/standin/serve.h"
#include "host/standin/tessellation.h"
#include "host/standin/tubes.h"

using namespace host;

namespace {

constexpr std::pair<const char*, int> kConnectionTypes[] = {{"fitting", ZEM_PIPE_FITTING},
                                                            {"csys", ZEM_PIPE_CSYS},
                                                            {"point", ZEM_PIPE_POINT},
                                                            {"segment", ZEM_PIPE_SEGMENT}};

struct Pipeline {
  int id;
  std::string name;
  Tube tube;
  std::vector<ZemPipelineConnection> from, to;
};

struct Pipelines {
  std::vector<Pipeline> list;
};

const Pipeline* pipelineOf(const ZemModelitem* item) {
  return findById(modelOf(item->owner)->record<Pipelines>().list, item->id);
}

// Reads one end of a pipeline: the names of its connections, each with its type.
std::vector<ZemPipelineConnection> readEnd(JsonObject& json, const char* key) {
  std::vector<ZemPipelineConnection> connections;
  if (!json.has(key)) return connections;
  JsonObject end = json.object(key);
  for (const auto& [name, type] : end.items()) {
    ZemPipelineConnection& connection = connections.emplace_back();
    connection.type = readCode(end, name.c_str(), kConnectionTypes);
    if (copyText(name, connection.name, ZEM_NAME_SIZE) != 0) end.fail(name, "is too long a name");
  }
  return connections;
}

}  // namespace

void host::readPipelines(JsonObject& json, Model* model) {
  std::vector<Pipeline>& list = model->record<Pipelines>().list;
  json.forEach("pipelines", [&](JsonObject& item) {
    const int id = item.get<int>("id");
    if (findById(list, id)) item.fail("id", "is used twice");
    list.push_back({id, item.get<std::string>("name", ""), readTube(item, model),
                    readEnd(item, "from"), readEnd(item, "to")});
  });
}

namespace serve {

int ZemAssemblyPipelinesCollect(ZemMdl assembly, ZemModelitem** pipelines) {
  constexpr int kPipeline = -1;
  std::vector<ZemModelitem> found;
  for (const Pipeline& pipeline : modelOf(assembly)->record<Pipelines>().list) {
    found.push_back({kPipeline, pipeline.id, assembly});
  }
  if (found.empty()) return ZEM_TK_E_NOT_FOUND;
  *pipelines = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemPipelineColorGet(const ZemModelitem* item, ZemColor* color) {
  const Pipeline* pipeline = pipelineOf(item);
  return pipeline ? answerIf(pipeline->tube.color, color) : ZEM_TK_BAD_INPUTS;
}

// Gives the triangles of a pipeline, the pipes that connect components. They follow the pipes as
// closely as the plug-in has asked for. If it hasn't asked for anything, the angle between
// neighbouring triangles is at most 0.3 radians.
int ZemPipelineTessellationGet(const ZemModelitem* item, ZemTessellationInput input,
                               ZemTessellation* tessellation) {
  const Pipeline* pipeline = pipelineOf(item);
  if (!pipeline) return ZEM_TK_BAD_INPUTS;
  constexpr Fineness kOwn = {0.3, 0};
  const Fineness& wanted = finenessOf(input);
  auto mesh = std::make_shared<Face::Mesh>();
  for (const Face::Mesh& piece : piecesOf(pipeline->tube, wanted == Fineness() ? kOwn : wanted)) {
    const int first = static_cast<int>(mesh->points.size());
    mesh->points.insert(mesh->points.end(), piece.points.begin(), piece.points.end());
    mesh->normals.insert(mesh->normals.end(), piece.normals.begin(), piece.normals.end());
    for (const Triangle& t : piece.triangles) {
      mesh->triangles.push_back({first + t[0], first + t[1], first + t[2]});
    }
  }
  *tessellation = handOutTriangles(std::move(mesh));
  return ZEM_TK_NO_ERROR;
}

int ZemPipelineLabelGet(const ZemModelitem* item, char16_t* label) {
  const Pipeline* pipeline = pipelineOf(item);
  if (!pipeline || pipeline->name.empty()) return ZEM_TK_E_NOT_FOUND;
  return copyText(pipeline->name, label, ZEM_NAME_SIZE);
}

int ZemPipelineConnectionsGet(const ZemModelitem* item, const ZemAsmcomppath*,
                              ZemPipelineConnection** from, ZemPipelineConnection** to) {
  const Pipeline* pipeline = pipelineOf(item);
  if (!pipeline) return ZEM_TK_BAD_INPUTS;
  *from = handOut(pipeline->from);
  *to = handOut(pipeline->to);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
