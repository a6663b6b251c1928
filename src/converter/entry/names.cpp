/*
 * Turns what the host knows about a model (name, extension, folder, origin) into the UTF-8 names,
 * paths and type numbers that the converter uses. Host texts arrive in fixed UTF-16 buffers and
 * pass through dtarnNarrow. dtarnObjectGetInfo builds on most of the rest: it reads the parts with
 * dtarnModelPathGet, settles the spelling with dtarnFileNameLowered and then decides by the form
 * of the folder whether the model lies in a workspace or on disk. File types come from one table
 * that is searched in both directions, by extension and by number.
 */
#include "converter/entry/names.h"

#include <cstring>

#include "converter/client/host.h"
#include "converter/entry/monitor.h"
#include "converter/products/outputs.h"
#include "driver/dvcon/settings.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

namespace {

constexpr char kServerWorkspace[] = "hdws:";

struct FileType {
  int32_t code;
  const char* extension;  // null if no extension has this type
  const char* name;
};

// The order matters only if two rows share an extension or a code, since both searches take the
// first match. Rows 2 and 872 are both named "prt", but only 2 has the extension, so "prt" gives 2
// while 872 is still printed as "prt".
const FileType fileTypes[] = {
    {1, "asm", "asm"},
    {2, "prt", "prt"},
    {4, "drw", "drw"},
    {7, "sec", "sec"},
    {11, nullptr, "2DSECTION"},
    {19, "lay", "lay"},
    {33, "frm", "frm"},
    {37, "mfg", "mfg"},
    {105, "rep", "rep"},
    {116, "mrk", "mrk"},
    {121, "dgm", "dgm"},
    {737, "yqac", "yqac"},
    {740, "yqpc", "yqpc"},
    {819, "model", "model"},
    {872, nullptr, "prt"},
    {881, "ipt", "ipt"},
    {882, "iam", "iam"},
    {886, "sldprt", "sldprt"},
    {890, "sldasm", "sldasm"},
    {1013, "CATPart", "CATPart"},
    {1014, "CATProduct", "CATProduct"},
    {1015, "cgr", "cgr"},
};

int parseVersion(const char16_t* origin) {
  char16_t directory[ZEM_PATH_SIZE], name[ZEM_MDLNAME_SIZE], extension[ZEM_NAME_SIZE];
  int version = 0;
  // A text that can't be parsed gives 0, which makes dtarnObjectGetInfo skip the search for a file
  // with a version number.
  if (ZemFileMdlnameParse(origin, directory, name, extension, &version) != 0) return 0;
  return version;
}

// Converts a folder in a server's workspace to the name of the workspace: "hdws://ALIAS/WORKSPACE/"
// becomes "WORKSPACE:hdws:ALIAS". Returns false if `directory` has another form.
bool serverWorkspace(const std::string& directory, std::string* workspace) {
  // `directory` must contain "hdws:", which the caller has checked: otherwise strstr gives null,
  // from which no string can be made. Text in front of it is ignored.
  const char* place = strstr(directory.c_str(), kServerWorkspace);
  const std::string text = place;
  if (text.compare(5, 2, "//") != 0 || text.back() != '/') return false;
  const size_t slash = text.find('/', 7);
  if (slash == std::string::npos || slash + 1 >= text.size() || text[slash + 1] == '/') {
    return false;
  }
  *workspace = text.substr(slash + 1, text.size() - slash - 2) + ":" + kServerWorkspace +
               text.substr(7, slash - 7);
  return true;
}

}  // namespace

std::u16string dtarnWide(const char* text) { return plat::ToUtf16(text ? text : ""); }

std::string dtarnNarrow(const char16_t* text) { return plat::ToUtf8(text ? text : u""); }

// Takes its argument by value because dpgStrupr changes the characters in place: the caller's text
// stays as it is.
std::string dtarnUppered(std::string text) {
  dpgStrupr(text.data());
  return text;
}

// Unlike dtarnModelFileNameGet, this keeps the host's spelling and reports no error.
std::string dtarnModelNameExtGet(ZemMdl model) {
  char16_t name[ZEM_MDLNAME_SIZE] = {}, extension[ZEM_NAME_SIZE] = {};
  if (ZemMdlMdlnameGet(model, name) != 0 || ZemMdlExtensionGet(model, extension) != 0) return "";
  return dtarnNarrow(name) + "." + dtarnNarrow(extension);
}

int dtarnModelFileNameGet(ZemMdl model, std::string* fileName) {
  char16_t name[ZEM_MDLNAME_SIZE] = {}, extension[ZEM_NAME_SIZE] = {};
  if (ZemMdlMdlnameGet(model, name) != 0) return dpgError(56278, 1, "Failure getting Mdl Name\n");
  if (ZemMdlExtensionGet(model, extension) != 0) {
    return dpgError(56278, 1, "Failure getting Mdl extension\n");
  }
  if (!name[0]) return -1;
  *fileName = dpgLowered(dtarnNarrow(name) + "." + dtarnNarrow(extension));
  return 0;
}

int dtarnModelPathGet(ZemMdl model, dtarnModelPath* path) {
  char16_t name[ZEM_MDLNAME_SIZE] = {}, extension[ZEM_NAME_SIZE] = {};
  char16_t directory[ZEM_PATH_SIZE] = {}, origin[ZEM_PATH_SIZE] = {};
  if (ZemMdlMdlnameGet(model, name) != 0) return dpgError(56278, 1, "Failure getting Mdl Name\n");
  if (ZemMdlExtensionGet(model, extension) != 0) {
    return dpgError(56278, 1, "Failure getting Mdl extension\n");
  }
  if (ZemMdlDirectoryPathGet(model, directory) != 0) {
    return dpgError(56278, 1, "Failure getting Mdl Directory Path\n");
  }
  if (ZemMdlOriginGet(model, origin) != 0) {
    return dpgError(56278, 1, "Failure getting Mdl Origin\n");
  }
  // Filled in only after all four queries have succeeded, so `path` is unchanged when the result
  // is -1.
  path->directory = dtarnNarrow(directory);
  path->name = dtarnNarrow(name);
  path->extension = dtarnNarrow(extension);
  path->version = parseVersion(origin);
  return 0;
}

int dtarnObjectGetInfo(ZemMdl model, std::string* fileName, std::string* workspace, bool* isOwn) {
  ZemMdl generic = nullptr;
  // A model that the host names as its own generic doesn't count as a variant.
  const bool isInstance =
      ZemFaminstanceGenericGet(model, 0, &generic) == 0 && generic && generic != model;
  // Set before the first step that can fail, so it is valid even if the function returns -1.
  if (isOwn) *isOwn = !isInstance;

  dtarnModelPath path;
  if (dtarnModelPathGet(isInstance ? generic : model, &path) != 0) return -1;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
             "dtarnObjectGetInfo returned [%s] [%s] [%s] [%s] [%d]\n", "", path.directory.c_str(),
             path.name.c_str(), path.extension.c_str(), path.version);
  const std::string name = dtarnFileNameLowered(path.directory, path.name + "." + path.extension);

  std::string place, file = name;
  const std::string& directory = path.directory;
  // A folder that ends with "||" names a workspace: the two characters are cut off, and the file
  // is given as a bare name without a folder.
  if (directory.size() >= 2 && directory.compare(directory.size() - 2, 2, "||") == 0) {
    place = directory.substr(0, directory.size() - 2);
  } else if (directory.find(kServerWorkspace) != std::string::npos) {
    if (!serverWorkspace(directory, &place)) {
      dpgWarning(1, "Badly formed Halden path \"%s\"\n", directory.c_str());
      // Only the local pointer is cleared, so that the assignment at the end leaves the caller's
      // text alone. The file name is still returned, with status 0.
      workspace = nullptr;
    }
  } else {
    file = directory + name;
    dpgFileNameToSlashes(file.data());
    const std::string versioned = file + "." + std::to_string(path.version);
    // The exact version that the host loaded comes first: for version 12 of plate.prt that is
    // "plate.prt.12", if it exists. Otherwise the name stays without a number, and a file that
    // can't be found leads to a warning at most, not to a failure.
    if (path.version > 0 && dpgFileExists(versioned.c_str())) {
      file = versioned;
    } else if (dvconRunModeGet() != DVF_RUN_INTERACTIVE && !dpgFileExists(file.c_str()) &&
               !dtarnDplHasRenamed(isInstance ? generic : model)) {
      dpgWarning(1, "Unable to locate %s\n", file.c_str());
    }
  }
  if (workspace) *workspace = place;
  if (fileName) *fileName = file;
  return 0;
}

const char* dtarnStringGetTrailingNumber(const char* text) { return dpgFileNameVersion(text); }

std::string dtarnFileNameLowered(const std::string& directory, const std::string& name) {
  const std::string lowered = dpgLowered(name);
  const std::string path = plat::LinuxPath(directory + name);
  // Includes the dot, so that "plate." doesn't match "plate2.prt". Without a dot, rfind gives
  // npos, npos + 1 wraps to 0 and the prefix is empty.
  const std::string_view beforeExtension = std::string_view(path).substr(0, path.rfind('.') + 1);
  // The comparison stops before the extension because its case may differ on disk: "DECK.prt"
  // matches the file DECK.PRT. The name is kept only if a second spelling exists too; a lone
  // Post.prt becomes "post.prt".
  const bool isKept = lowered != name && plat::ExistingVersion(path).starts_with(beforeExtension) &&
                      plat::HasOtherSpelling(path);
  return isKept ? name : lowered;
}

std::string dtarnNameWithoutVersion(const std::string& fileName) {
  const char* version = dtarnStringGetTrailingNumber(fileName.c_str());
  return version ? fileName.substr(0, static_cast<size_t>(version - fileName.c_str())) : fileName;
}

bool dtarnFileIsOlderVersion(const std::string& path) {
  const std::string model = dtarnNameWithoutVersion(path);
  // A path without a version number equals `model` and is never older. For "plate.prt.1", the file
  // that ExistingVersion finds for "plate.prt" must be another one.
  return model != path && dpgFileExists(path.c_str()) && plat::ExistingVersion(model) != path;
}

int32_t dtarnFileTypeFromExt(const char* extension) {
  for (const FileType& type : fileTypes) {
    // Rows without an extension are passed over, so "2DSECTION" is a name for output only and
    // gives -1 here.
    if (type.extension && extension && dpgStricmp(type.extension, extension) == 0) return type.code;
  }
  return -1;
}

int32_t dtarnFileTypeFromWext(const char16_t* extension) {
  // A null extension becomes an empty text, which no row has, so the result is -1. The temporary
  // string lives until the call has returned.
  return dtarnFileTypeFromExt(dtarnNarrow(extension).c_str());
}

const char* dtarnFileTypeName(int32_t fileType) {
  // -1 is what the lookups above return for an unknown type; it gets a name of its own, unlike
  // numbers that are missing from the table.
  if (fileType == -1) return "TYPE_UNUSED";
  for (const FileType& type : fileTypes) {
    if (type.code == fileType) return type.name;
  }
  return "UNKNOWN";
}

int32_t dtarnModelFileTypeGet(ZemMdl model) {
  int fileType = -1;
  return ZemMdlFiletypeGet(model, &fileType) == 0 ? fileType : -1;
}
