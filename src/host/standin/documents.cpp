// Documents of other CAD systems in the active workspace. A model can be published, that is,
// written as such a document.
//
// In host.json, "imports" lists documents with the models that they become. With "publishing", no
// model can be published: "error" is the code of the failure, and "sources" are the models that
// caused it, each with its components.
//
//   "imports": {"gear.CATPart": "gear.prt"},
//   "publishing": {"error": -4, "sources": {"gear.prt": ["tooth.prt"]}}
//
// In a model, "container" is the document that it is a part of: "rack.sldasm".

#include <map>

#include "host/standin/files.h"
#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "host/standin/trace.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

struct {
  std::map<std::string, std::string> imports;  // models by documents, in lower case
  int error = 0;                               // ZemMqxbPublishingErr::code; 0: publishing works
  // What the plug-in is told when publishing fails, that is, writing a model as a document of
  // another CAD system: the names of the models that caused it and, for each of them, the names of
  // the components that did.
  std::map<std::string, std::vector<std::string>> sources;
} documents;

struct Container {
  std::string file;
};

ZemStatus giveContainer(Model* model, char16_t* name) {
  if (!model) return ZEM_TK_E_NOT_FOUND;
  const std::string& file = model->record<Container>().file;
  return file.empty() ? ZEM_TK_E_NOT_FOUND : copyText(file, name, ZEM_MDLNAME_SIZE);
}

std::string fileOf(const char16_t* url) {
  const std::string text = plat::ToUtf8(url);
  return text.substr(text.rfind('/') + 1);
}

// Writes a placeholder for the document with the address `url` into the same folder. The file only
// contains the text `call`, the plug-in's call that asked for the placeholder. `name` gets the file
// name of the placeholder.
ZemStatus writeDummy(const char16_t* url, const std::string& call, char16_t* name) {
  if (publishingFails()) return ZEM_TK_CHECK_LAST_ERROR;
  const std::string dummy = "dummy_" + fileOf(url);
  const std::string place = plat::ToUtf8(url);
  if (ZemStatus status = writeFile(placeOf(place.substr(0, place.rfind('/') + 1) + dummy), call)) {
    return status;
  }
  return copyText(dummy, name, ZEM_PATH_SIZE);
}

}  // namespace

bool host::publishingFails() { return documents.error != 0; }

void host::readContainer(JsonObject& json, Model* model) {
  model->record<Container>().file = json.get<std::string>("container", "");
}

void host::readDocuments(JsonObject& json) {
  for (const auto& [document, file] : json.get("imports", documents.imports)) {
    documents.imports[lowered(document)] = file;
  }
  if (!json.has("publishing")) return;
  JsonObject publishing = json.object("publishing");
  documents.error = publishing.get<int>("error");
  documents.sources = publishing.get("sources", documents.sources);
}

namespace serve {

int ZemVNQModelContainerGet(ZemMdl model, char16_t* name) {
  return giveContainer(modelOf(model), name);
}

int ZemVNQModelGenericContainerGet(ZemMdl model, char16_t* name) {
  return giveContainer(modelOf(model)->generic, name);
}

int ZemMqxbPublishingErrGet(ZemMqxbPublishingErr** error) {
  if (!publishingFails()) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemMqxbSource> sources;
  for (const auto& [name, components] : documents.sources) {
    ZemMqxbSource& source = sources.emplace_back();
    copyText(name, source.name, ZEM_MDLNAME_SIZE);
    const int count = static_cast<int>(components.size());
    source.components =
        static_cast<decltype(source.components)>(newArray(count, sizeof source.components[0], 1));
    for (int i = 0; i < count; i++) {
      copyText(components[i], source.components[i], ZEM_MDLNAME_SIZE);
    }
  }
  *error = handOutOne(ZemMqxbPublishingErr{documents.error, handOut(sources)});
  return ZEM_TK_NO_ERROR;
}

int ZemMqxbPublishingErrFree(ZemMqxbPublishingErr* error) {
  if (!error) return ZEM_TK_BAD_INPUTS;
  for (int i = 0; i < arraySize(error->sources); i++) giveBack(error->sources[i].components);
  giveBack(error->sources);
  giveBack(error);
  return ZEM_TK_NO_ERROR;
}

int ZemIntfimportToDummy(const char16_t* url, int kind, char16_t* name) {
  return writeDummy(url, trace::describe("ZemIntfimportToDummy", url, kind), name);
}

int ZemIntf3DExportToDummy(const char16_t* url, int format, char16_t* name) {
  return writeDummy(url, trace::describe("ZemIntf3DExportToDummy", url, format), name);
}

int ZemIntfimportSourceTypeGet(const char16_t* url, int, int* type) {
  Model name;
  readName(fileOf(url), &name);
  return answer(name.fileType, type);
}

int ZemIntfimportModelWithOptionsMdlnameCreate(const char16_t* url, const char16_t*, int, int, int,
                                               const void*, const void*, const void*,
                                               ZemMdl* model) {
  if (publishingFails()) return ZEM_TK_CHECK_LAST_ERROR;
  const std::string* file = lookUp(documents.imports, lowered(fileOf(url)));
  if (!file) return ZEM_TK_E_NOT_FOUND;
  Model name, *imported = nullptr;
  readName(*file, &name);
  const int status = retrieveModel(name.name, name.fileType, &imported);
  *model = handleOf(imported);
  return status;
}

}  // namespace serve
