/*
 * Reads textures and materials into a table that lives as long as the process, and copies
 * appearances from there into the table of a file that refers to them. MaterialReader::read takes
 * one block of the main level; readTexture remembers textures by name so that a later readMaterial
 * can point to them. findAppearance is the way out: it clones what it finds, so that a file's
 * table doesn't share objects with the common one.
 */
#include "readers/biz/materials.h"

#include <algorithm>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"
#include "platform/plat/text.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "writers/viz2/blocks.h"

namespace biz {
namespace {

constexpr Section kTexture = {"texture", 11024, 11025, 11026};
constexpr Section kMaterial = {"material", 11027, 11028, 11029};
constexpr uint16_t kRamp = 0x30;

// Created at the first call and not deleted here. It owns the textures, materials and appearances
// that were read.
dappFile* library() {
  static dappFile* const table = dappFileCreate();
  return table;
}

// Returns a name with its original characters. Writers of these files replace a colon by "_|_" and
// a quotation mark by "_'_". Names are UTF-8 if the language's character set lacks some characters.
std::string nameOf(std::string text) {
  for (const auto& [code, sign] : {std::pair{"_|_", ":"}, {"_'_", "\""}}) {
    // Going on behind the inserted sign keeps it from becoming part of another match: "a_|_b"
    // becomes "a:b".
    for (size_t at = 0; (at = text.find(code, at)) != std::string::npos; at++) {
      text.replace(at, 3, sign);
    }
  }
  if (plat::IsUtf8(text)) return text;
  return dpgEmptyIfNull(
      dpgStringConvert(dpgCharSetGetSystem(), dpgLanguageCharSetGet(), text.c_str()));
}

dappTexture* copyTexture(dappFile* table, const dappTexture* source) {
  return source ? dappFileKeep(table, dappTextureClone(source)) : nullptr;
}

}  // namespace

dappAppearance* findAppearance(dappFile* table, const std::string& reference) {
  // Without a colon, rfind returns npos, and npos + 1 is 0, so the whole text is the name. The cut
  // comes before nameOf, because a coded colon belongs to the name: "frame:a_|_b" names "a:b".
  const std::string name = nameOf(reference.substr(reference.rfind(':') + 1));
  // An appearance that the table already has is returned as it is, even if a material file has
  // been read since.
  if (dappAppearance* known = dappFileFindAppearance(table, name.c_str())) return known;
  dappAppearance* appearance = dappAppearanceCreate();
  dappAppearanceSetName(appearance, name.c_str());
  if (const dappAppearance* found = dappFileFindAppearance(library(), name.c_str())) {
    // readMaterial gives each appearance a material before adding it, so this needs no test for
    // null. Textures are optional, and copyTexture passes a null on.
    appearance->material = dappFileKeep(table, dappMaterialClone(found->material));
    appearance->diffuseTexture = copyTexture(table, found->diffuseTexture);
    appearance->environmentTexture = copyTexture(table, found->environmentTexture);
  }
  return dappFileKeep(table, appearance);
}

// A texture must come before the materials that use it, as textureOf knows just those read so far.
// An unexpected token is reported here and gives FAILED, not UNEXPECTED, so that forEachBlock
// doesn't report it again.
Step MaterialReader::read(uint16_t token, std::string_view content) {
  if (token == viz2::TEXTURE) return readTexture(content);
  if (token == viz2::MATERIAL) return readMaterial(content);
  if (token == kRamp) return DONE;
  dpgError(11057, 1, "%s unexpected tag (%x) error in main\n", source_.path, token);
  return FAILED;
}

Step MaterialReader::readTexture(std::string_view content) {
  // Belongs to this method until dappFileKeep hands it to the library. Other ways out must delete
  // it.
  dappTexture* texture = dappTextureCreate();
  std::string name;
  const bool good =
      forEachBlock(source_, kTexture, content, [&](uint16_t token, std::string_view inner) {
        // An empty block counts as the value 0.
        const uint8_t byte = inner.empty() ? 0 : static_cast<uint8_t>(inner[0]);
        switch (token) {
          case viz2::NAME:
            name = textIn(inner);
            return DONE;
          case viz2::TEXTURE_IMAGE:
            // Use only the name of the picture file: its folder existed where the file was written.
            dappTextureSetName(texture, dpgFileNameSkipPath(textIn(inner).c_str()));
            return DONE;
          case viz2::TEXTURE_MINIFY:
            texture->minify = byte;
            return DONE;
          case viz2::TEXTURE_MAGNIFY:
            texture->magnify = byte;
            return DONE;
          case viz2::TEXTURE_WRAP_U:
            texture->clampU = byte == viz2::WRAP_CLAMP;
            return DONE;
          case viz2::TEXTURE_WRAP_V:
            texture->clampV = byte == viz2::WRAP_CLAMP;
            return DONE;
          case viz2::TEXTURE_DETAIL:
            // The first byte tells whether a name follows. If it isn't 0, `inner` isn't empty, so
            // substr(1) is within range.
            if (byte) dappTextureSetFileName(texture, textIn(inner.substr(1)).c_str());
            return DONE;
          default:
            // Accepts tokens whose contents aren't used here. The others belong to different kinds
            // of blocks.
            return token == 20 || token == 24 || token >= 0x2000 ? DONE : UNEXPECTED;
        }
      });
  // No material could refer to a texture without a name, so it is dropped without an error.
  if (!good || name.empty()) {
    dappTextureDelete(texture);
    return good ? DONE : FAILED;
  }
  // The library owns the texture, since materials point to it after this reader is gone; textures_
  // just serves the lookup.
  textures_.push_back({name, dappFileKeep(library(), texture)});
  return DONE;
}

// Returns the texture to which a material refers, or null. `reference` is a byte, 0 for no texture,
// and the texture's name. If several textures have that name, the last one counts.
dappTexture* MaterialReader::textureOf(std::string_view reference) const {
  if (reference.empty() || reference[0] == 0) return nullptr;
  // Names are compared as they stand in the file, without nameOf, because readTexture stored them
  // that way too.
  const std::string name = textIn(reference.substr(1));
  const auto found = std::find_if(textures_.rbegin(), textures_.rend(),
                                  [&](const auto& texture) { return texture.first == name; });
  return found != textures_.rend() ? found->second : nullptr;
}

Step MaterialReader::readMaterial(std::string_view content) {
  dappAppearance* appearance = dappAppearanceCreate();
  dappMaterial* material = dappMaterialCreate();
  const bool good =
      forEachBlock(source_, kMaterial, content, [&](uint16_t token, std::string_view inner) {
        // Done for each block, also for names, where the numbers mean nothing and aren't used.
        const std::vector<float> numbers = numbersIn<float>(inner);
        const auto colour = [&](float* target) {
          // Extra numbers are ignored, but with fewer than three the target keeps its values and
          // forEachBlock reports the block.
          if (numbers.size() < 3) return UNEXPECTED;
          std::copy_n(numbers.begin(), 3, target);
          return DONE;
        };
        switch (token) {
          case viz2::NAME:
            dappAppearanceSetName(appearance, nameOf(textIn(inner)).c_str());
            return DONE;
          case viz2::MATERIAL_TEXTURE:
            appearance->diffuseTexture = textureOf(inner);
            return DONE;
          case viz2::MATERIAL_ENVIRONMENT:
            appearance->environmentTexture = textureOf(inner);
            return DONE;
          case viz2::MATERIAL_AMBIENT:
            return colour(material->ambient);
          case viz2::MATERIAL_DIFFUSE:
            return colour(material->diffuse);
          case viz2::MATERIAL_SPECULAR:
            // A fourth number is optional. Without it, the shininess that dappMaterialCreate set
            // remains.
            if (numbers.size() > 3) material->shininess = numbers[3];
            return colour(material->specular);
          case viz2::MATERIAL_EMISSIVE:
            return colour(material->emissive);
          case viz2::MATERIAL_OPACITY:
            if (numbers.size() < 3) return UNEXPECTED;
            // The opacity is given per colour, but a material has one, so the mean counts: 0.2,
            // 0.4 and 0.6 give 0.4.
            material->opacity = (numbers[0] + numbers[1] + numbers[2]) / 3;
            return DONE;
          default:
            return token == 40 || token >= 0x2000 ? DONE : UNEXPECTED;
        }
      });
  // Neither object has been handed to the library yet, so both are deleted here. A material
  // without a name is no error, but nothing could refer to it.
  if (!good || !appearance->name) {
    dappMaterialDelete(material);
    dappAppearanceDelete(appearance);
    return good ? DONE : FAILED;
  }
  appearance->material = dappFileKeep(library(), material);
  // When the name is known already, the existing appearance stays in the table and takes over the
  // new values, so a name doesn't occur twice and the last definition counts.
  if (dappAppearance* known = dappFileFindAppearance(library(), appearance->name)) {
    dappAppearanceCopyValues(known, appearance);
    dappAppearanceDelete(appearance);
  } else {
    dappFileAppendAppearance(library(), appearance);
  }
  return DONE;
}

}  // namespace biz
