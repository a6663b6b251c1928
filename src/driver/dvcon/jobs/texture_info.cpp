// Format of the file:
//
//   <textures>
//     <comp filename="crate.prt" overwrite="true">
//       <face id="A11">
//         <vertices type="5" count="3" vector="24" mapping_version="3">
//           <point value="0,0,0, 0,0,1, 0.25,0" />
//
// A model is found by its name without folder and extension. `type` combines values DOT_VERTEX_...
// `vector` is the total of numbers in all `count` vertices. Each vertex has its position in the
// shape file, its normal if the type has one, and its texture coordinates. With "overwrite", the
// result replaces an earlier one beside the model. In the outermost element, "overwrite" applies to
// all models.
#include "driver/dvcon/jobs/texture_info.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <memory>

#include "driver/dvcon/command.h"
#include "driver/dvcon/jobs/job_request.h"
#include "driver/dvcon/jobs/words.h"
#include "driver/dvcon/state.h"
#include "foundation/dfu/xml.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"
#include "mesh/dot/vertex.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"
#include "structure/dvf/shapes/texture_info.h"

namespace {

// Returns the name of a model in lower case, without folder, version and extension: "crate" for
// "/models/Crate.prt.3".
std::string modelName(const std::string& path) {
  std::string name = dpgFileNameSkipPath(path.c_str());
  if (const char* version = dpgFileNameVersion(name.c_str())) {
    name.resize(static_cast<size_t>(version - name.c_str()));
  }
  return dpgLowered(name.substr(0, name.rfind('.')));
}

// Returns the numbers in a text, which are separated by commas. Returns none if any part isn't a
// number.
std::vector<float> numbersOf(const char* text) {
  std::vector<float> numbers;
  for (std::string part : plat::Split(text, ',')) {
    std::erase(part, ' ');
    double number;
    const char* end = part.data() + part.size();
    const auto [rest, error] = std::from_chars(part.data(), end, number);
    if (error != std::errc() || rest != end || !std::isfinite(static_cast<float>(number))) {
      return {};
    }
    numbers.push_back(static_cast<float>(number));
  }
  return numbers;
}

class TextureReader {
 public:
  TextureReader(dvconXmlFile* xml, const char* model, dvfTextureInput* input)
      : xml_(xml), model_(modelName(model)), input_(input) {}

  bool read() {
    const int32_t root = xml_->get()->token.id;
    bool allOverwrite = false, inModel = false;
    while (xml_->next() > 0) {
      if (xml_->isStart(DVCON_WORD_COMP)) {
        input_->overwrites = allOverwrite;
        inModel = true;
      } else if (xml_->isAttribute(DVCON_WORD_OVERWRITE)) {
        readOverwrite();
        if (!inModel) allOverwrite = input_->overwrites;
      } else if (xml_->isAttribute(DVCON_WORD_FILE_NAME) && modelName(xml_->text()) == model_) {
        return readModel();
      }
    }
    input_->overwrites = false;
    return xml_->endsWith(root);
  }

 private:
  void readOverwrite() { input_->overwrites = dpgStricmp(xml_->text(), "true") == 0; }

  bool readModel() {
    input_->textures = std::make_shared<dvfTextureInfo>();
    while (xml_->next() > 0 && !xml_->isEnd(DVCON_WORD_COMP)) {
      if (xml_->isEnd(DVCON_WORD_VERTICES)) {
        store();
      } else if (xml_->type() == DFU_XML_ATTRIBUTE) {
        readAttribute();
      }
    }
    return xml_->endsWith(DVCON_WORD_COMP);
  }

  void readAttribute() {
    const char* text = xml_->text();
    switch (xml_->get()->token.id) {
      case DVCON_WORD_OVERWRITE:
        readOverwrite();
        break;
      case DVCON_WORD_ID:
        id_ = text;
        mesh_ = {};
        vertexCount_ = numberCount_ = 0;
        break;
      case DVCON_WORD_TYPE:
        mesh_.vertexType = static_cast<uint8_t>(atoi(text));
        break;
      case DVCON_WORD_COUNT:
        vertexCount_ = atoi(text);
        break;
      case DVCON_WORD_VECTOR:
        numberCount_ = atoi(text);
        break;
      case DVCON_WORD_VALUE:
        addVertex(text);
        break;
      case DVCON_WORD_MAPPING_VERSION:
        mesh_.version = text;
        break;
      default:
        break;
    }
  }

  // Reads a vertex from the file and adds it. If it can't be read, its position becomes NaN. Then
  // it matches no vertex of the shape, and none gets its texture coordinates.
  void addVertex(const char* text) {
    constexpr float kNowhere = std::numeric_limits<float>::quiet_NaN();
    if (static_cast<int64_t>(mesh_.vertices.size()) >= vertexCount_) return;
    const bool hasNormal = mesh_.vertexType & DOT_VERTEX_NORMAL;
    const int least = hasNormal ? 8 : 5, width = std::max(least, numberCount_ / vertexCount_);
    const std::vector<float> numbers = numbersOf(text);
    dvfTextureVertex vertex = {{kNowhere, kNowhere, kNowhere}, {}, {}, false};
    if (static_cast<int>(numbers.size()) == width) {
      std::copy_n(numbers.begin(), 3, vertex.position);
      if (hasNormal) std::copy_n(numbers.begin() + 3, 3, vertex.normal);
      std::copy_n(numbers.begin() + least - 2, 2, vertex.uv);
    } else {
      dpgError(13047, 1, "Failed to read %d floating point numbers from string=%s\n", width, text);
    }
    mesh_.vertices.push_back(vertex);
  }

  void store() {
    if (id_.empty()) return;
    if (static_cast<int64_t>(mesh_.vertices.size()) != vertexCount_) {
      dpgWarning(1, "The texture of %s has %d of its %d vertices\n", id_.c_str(),
                 static_cast<int>(mesh_.vertices.size()), vertexCount_);
    }
    if (!input_->textures->meshes.try_emplace(id_, mesh_).second) {
      dpgWarning(1, "FaceID (%s) already refers to another textureInfo, not storing in Map\n",
                 id_.c_str());
    }
  }

  dvconXmlFile* xml_;
  const std::string model_;
  dvfTextureInput* input_;

  // The face that is being read: its id, and its vertices with their texture coordinates.
  std::string id_;
  dvfTextureMesh mesh_ = {};
  int32_t vertexCount_ = 0;
  int32_t numberCount_ = 0;
};

// Reads the first tag of the file. Returns false after an error if the file can't be opened or has
// none. `function` is the caller's name for messages.
bool begin(dvconXmlFile* xml, const char* function, const char* path) {
  if (!*xml) {
    dpgError(13046, 1, "%s unable to parse XML file %s\n", function, path);
    return false;
  }
  if (xml->next() == DFU_XML_START) return true;
  dfuXmlError(xml->get(), DFU_XML_START, DVCON_WORD_TEXTURES);
  return false;
}

}  // namespace

bool dvconXmlReadFileList(const char* path, std::vector<std::string>* models) {
  dvconXmlFile xml(path);
  if (!begin(&xml, "dvconXmlReadFileList", path)) return false;
  const int32_t root = xml.get()->token.id;
  const std::string folder(path, dpgFileNameSkipPath(path));
  while (xml.next() > 0) {
    if (!xml.isAttribute(DVCON_WORD_FILE_NAME)) continue;
    std::string name = dpgStringUtf8ToSystem(xml.text());
    dpgFileNameToSlashes(name.data());
    const std::string model = name.starts_with('/') ? name : folder + name;
    if (!plat::ExistingVersion(model).empty()) {
      models->push_back(model);
    } else {
      dpgWarning(1, "There is no file [%s], which %s names\n", model.c_str(), path);
    }
  }
  return xml.endsWith(root);
}

bool dvconXmlReadTextureInfo(const char* path, const char* model, dvfTextureInput* input) {
  dvconXmlFile xml(path);
  return begin(&xml, "dvconXmlReadTextureInfo", path) && TextureReader(&xml, model, input).read();
}

bool dvconTextureInfoRead(const char* model, dvfTextureInput* input) {
  const std::string& path = dvconRunState.inputFile;
  // The result of this request may be merged into that of another one. Then the textures aren't
  // needed now, because the shapes are read again for the merged result.
  if (path.empty() || dvconCommandGetTop()) return true;
  const bool isGood = dvconXmlReadTextureInfo(path.c_str(), model, input);
  // The results of a job from an archive are packed into an archive, so they can't replace earlier
  // files.
  if (dvconJobIsArchive()) input->overwrites = false;
  return isGood;
}
