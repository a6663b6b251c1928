// Electronic boards. Some faces of a board were made from an object in the program in which the
// circuit was designed. The plug-in can ask for the id of this object.

#include <map>

#include "host/standin/parameters.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

struct BoardFace {
  int type;
  std::string id, tool;  // of the object there from which the face was made; both are "" for none
};

struct Board {
  bool isOne = false;
  std::map<int, BoardFace> faces;  // by id
};

const BoardFace* boardFaceOf(ZemMdl board, ZemSurface surface) {
  return lookUp(modelOf(board)->record<Board>().faces, faceOf(surface)->id);
}

ZemNamedParamvalue named(const char* name, const std::string& text) {
  ZemNamedParamvalue parameter = {};
  copyText(name, parameter.name, ZEM_NAME_SIZE);
  parameter.value = valueOf(text);
  return parameter;
}

}  // namespace

void host::readBoard(JsonObject& json, Model* model) {
  Board& board = model->record<Board>();
  board.isOne = json.get("board", false);
  json.forEach("faces", [&](JsonObject& item) {
    if (!item.has("board")) return;
    JsonObject face = item.object("board");
    board.faces[item.get<int>("id")] = {face.get("type", 0), face.get<std::string>("id", ""),
                                        face.get<std::string>("tool", "")};
  });
}

namespace serve {

int ZemMdlIsEcadBoard(ZemMdl model, int* flag) {
  return answer(modelOf(model)->record<Board>().isOne, flag);
}

int ZemBoardSurfacetypeGet(ZemMdl board, ZemSurface surface, int* type) {
  const BoardFace* face = boardFaceOf(board, surface);
  return answer(face ? face->type : 0, type);
}

int ZemBoardEcadmcadidparamsFromBendsrfGet(ZemMdl board, ZemSurface surface, ZemNamedParamvalue* id,
                                           ZemNamedParamvalue* tool) {
  const BoardFace* face = boardFaceOf(board, surface);
  if (!face || (face->id.empty() && face->tool.empty())) return ZEM_TK_E_NOT_FOUND;
  *id = named("ECAD_MCAD_CREATION_ID_STRING", face->id);
  *tool = named("ECAD_MCAD_CREATION_ID_TOOL", face->tool);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
