#include "converter/products/outputs.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/drawings/drawing.h"
#include "converter/drawings/print.h"
#include "converter/entry/component.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/job.h"
#include "converter/entry/load.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/retrieve.h"
#include "converter/entry/session.h"
#include "converter/entry/source_files.h"
#include "converter/entry/work_folder.h"
#include "converter/models/feature.h"
#include "converter/products/formats.h"
#include "converter/products/names.h"
#include "converter/products/template_drawing.h"
#include "converter/products/variants.h"
#include "driver/ddpl/file.h"
#include "driver/ddpl/tree.h"
#include "driver/dvcon/jobs/output_variants.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/job_files.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/temporary_folder.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/source.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "platform/plat/path.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/source.h"

namespace {

// Formats that the host can write, with the extensions of their files. They are exported in this
// order.
struct Format {
  uint32_t action;
  const char* label;
  const char* extension;
  int format;
};
constexpr Format formats[] = {
    {DDPL_ACTION_STEP, "STEP", "stp", ZEM_FILE_STEP},
    {DDPL_ACTION_ACIS, "ACIS", "sat", ZEM_FILE_ACIS},
    {DDPL_ACTION_CATIA, "CATIA", "ct", ZEM_FILE_CATIA},
    {DDPL_ACTION_CATIA_DIRECT, "CATIA DIRECT", "model", ZEM_FILE_CATIA_DIRECT},
    {DDPL_ACTION_CATIA_FACETS, "CATIA FACETS", "cat", ZEM_FILE_CATIA_FACETS},
    {DDPL_ACTION_SLA_ASCII, "SLA ASCII", "stl", ZEM_FILE_SLA_ASCII},
    {DDPL_ACTION_SLA_BINARY, "SLA BINARY", "stl", ZEM_FILE_SLA_BINARY},
    {DDPL_ACTION_VDA, "VDA", "vda", ZEM_FILE_VDA},
};

class Outputs {
 public:
  Outputs(ddplFile* file, dtarnFile* job) : file_(file), job_(job) {}
  Outputs(const Outputs&) = delete;

  void makeAll() {
    const bool uploads = file_->actions & DDPL_ACTION_UPLOAD;
    if (uploads && !collectModels()) {
      dpgErrors.jobFailed = true;
      return;
    }
    if (!exportForJobFile()) {
      dpgErrors.jobFailed = true;
      return;
    }
    // Without the viewable product, the job fails. So it comes before everything that is written to
    // the output folder.
    visit<&Outputs::makeViewable>();
    if ((file_->actions & DDPL_ACTION_KSTEL) && file_->outputs[DDPL_OUTPUT_KSTEL] == 0) return;
    if (uploads && !bringModels()) {
      dpgErrors.jobFailed = true;
      return;
    }
    visit<&Outputs::make>();
    if (file_->outputs[DDPL_OUTPUT_KSTEL] > 0) {
      warnOfModelsResult();
      dtarnSourceSave(job_);
      file_->structureFile = std::exchange(job_->file, nullptr);
      return;
    }
    dvconOutputFileSet(nullptr);
    dvconOutputFileSet(firstFile_.c_str());
  }

 private:
  // In a repository, each result has a folder of its own.
  std::string outputFolder() const {
    const dvfFile* file = job_->file;
    const std::string folder = std::string(file->outputDirectory.get()) + "/";
    return file->repositoryOutput ? folder + dpgEmptyIfNull(file->outputSubDirectory) + "/"
                                  : folder;
  }
  // Returns a name of the output folder for moving files into it. Where others may write, they
  // could put a link to another folder in its place. Only this process knows the name, so the host
  // and messages get outputFolder().
  std::string heldFolder() const { return dvfFileFolderHold(job_->file, outputFolder()); }
  // Returns the name under which the output file `name` must be written now. Beside a viewable
  // product, that is a temporary name until the job has succeeded: a component that the host hasn't
  // loaded yet is converted later, and can still make the job fail.
  std::string startFile(const std::string& name, dvfOutputKind kind = DVF_OUTPUT_FILE_SOURCES) {
    return file_->outputs[DDPL_OUTPUT_KSTEL] > 0
               ? dvfFileStartOutput(job_->file, kind, outputFolder() + name)
               : heldFolder() + name;
  }
  static ZemMdl modelOf(const ddplComponent* component) {
    return static_cast<ZemMdl>(component->client);
  }
  // Returns whether the component is a drawing. The kind of the product itself doesn't tell.
  static bool isDrawing(const ddplComponent* component) {
    int type = 0;
    return component->kind == DDPL_DRAWING ||
           (ZemMdlTypeGet(modelOf(component), &type) == 0 && type == ZEM_MDL_DRAWING);
  }
  void count(ddplOutput output, bool succeeded) { file_->outputs[output] += succeeded; }

  // Calls a member function of this class for each component in the product-link description, the
  // file that says what to make of each component. An assembly comes before its components.
  template <void (Outputs::*function)(ddplComponent*)>
  void visit() {
    const auto visitor = [](ddplFile*, ddplComponent* component, void* data) {
      (static_cast<Outputs*>(data)->*function)(component);
      return 1;
    };
    iddplComponentVisitComponents(file_, file_->model, visitor, true, true, this);
  }

  void makeViewable(ddplComponent* component) {
    if (!component->client || !(component->actions & DDPL_ACTION_KSTEL)) return;
    count(DDPL_OUTPUT_KSTEL, convert(component));
  }

  void make(ddplComponent* component) {
    monitorStart(std::string("Creating Output for [") + dtarnDplNameShown(component->source) +
                 "] [" + dtarnDplNameShown(component->destination) + "]\n");
    if (!component->client) return;
    const uint32_t actions = component->actions;
    if (const auto found = brought_.find(component); found != brought_.end()) {
      count(DDPL_OUTPUT_CAD_FILES, note(outputFolder() + found->second, 0) == 0);
    }
    if (actions & DDPL_ACTION_VRML) count(DDPL_OUTPUT_VRML, exportVrml(component));
    const std::string base = dtarnDplBaseName(component);
    if (actions & DDPL_ACTION_IGES) count(DDPL_OUTPUT_IGES, exportIges(component, base));
    for (const Format& format : formats) {
      if (actions & format.action) {
        count(DDPL_OUTPUT_OTHER, exportNeutral(component, format, base));
      }
    }
    if (actions & (DDPL_ACTION_DWG | DDPL_ACTION_DXF | DDPL_ACTION_TIFF)) {
      makeDrawings(component, base);
    }
  }

  // The job file that names the product-link description can ask for further formats of the product,
  // which are packed into an archive. Returns false after an error.
  bool exportForJobFile() {
    const dvconOutputVariants* variants = dvconOutputVariantsGet();
    if (!variants || dvconOutputTypeGet() != DVCON_CONTENT_ALTERNATE) return true;
    dvconOutputTypeSet(DVCON_CONTENT_NONE);  // no component gets an archive of its own
    dtarnModelDisplay(job_);
    return dtarnExportZemIntoAltFormats(job_, *variants) == 0;
  }

  // ---- The viewable product

  bool convert(ddplComponent* component) {
    if (component->kind == DDPL_DRAWING) return convertDrawing(component);
    if (component->parent) {
      dpgError(56201, 1, "Action Kstel: Not supported on sub-components (%s)\n",
               dtarnDplComponentName(component));
      return false;
    }
    dtarnModelDisplay(job_);
    const bool converted = dtarnFileConvertComponent(job_) == 1;
    if (!converted) {
      dpgError(56200, 1, "Action Kstel: Failed to convert [%s] to KStel format\n",
               dtarnDplComponentName(component));
    }
    dtarnFileSetLayerAttribute(job_, nullptr, false);
    return converted;
  }

  // Converts a drawing that the product-link description lists, the file that says what to make of
  // each component. The drawing gets a structure node of its own, below the component that the
  // drawing shows. Returns false after it has reported an error.
  bool convertDrawing(ddplComponent* component) {
    const std::string base = dtarnDplBaseName(component);
    dtarnModel drawing;
    drawing.model = modelOf(component);
    drawing.path.owner = drawing.model;
    drawing.fileType = drawing.modelType = ZEM_MDL_DRAWING;
    drawing.modelName = dpgLowered(base);
    drawing.fileName = dtarnUppered(base + "." + dtarnFileTypeName(ZEM_MDL_DRAWING));
    drawing.node =
        dvfAssemblyReferenceLibrary(job_->file, nullptr, DVF_SOURCE_MODEL, component->fullPath,
                                    nullptr, nullptr, nullptr, nullptr);
    dvfAssemblySetName(drawing.node, drawing.fileName.c_str());

    dtarnModel* const model = std::exchange(job_->model, &drawing);
    dtarnModelDisplay(job_);
    const bool converted = dtarnFileConvertDrawing(job_);
    job_->model = model;
    if (!converted) {
      dpgError(56199, 1, "Action Kstel: Failed to convert [%s] to KStel format\n", base.c_str());
      return false;
    }
    const ddplComponent* parent = component->parent;
    if (!parent || parent == file_->model || !addBelow(dtarnDplFileName(parent), &drawing)) {
      dtarnAssemblyChildAdd(job_, &drawing, job_->file->rootDefinition);
    }
    return true;
  }

  // Makes the drawing appear in the structure below every model with this name. Returns false when
  // the structure file has no such model.
  bool addBelow(const std::string& name, dtarnModel* drawing) {
    bool isAdded = false;
    for (dvfAssembly* library = job_->file->libraries; library; library = library->nextSibling) {
      for (dvfAssembly* model = library->firstChild; model; model = model->nextSibling) {
        if (dpgStricmp(dpgEmptyIfNull(model->name), name.c_str()) != 0) continue;
        dtarnAssemblyChildAdd(job_, drawing, model);
        isAdded = true;
      }
    }
    return isAdded;
  }

  // Must be called after the attempt to write an output file at `path`. `status` is the result, 0
  // for success, and is returned unchanged. Remembers the first file that was written, because it
  // counts as the job's result if there is no structure file.
  int note(const std::string& path, int status) {
    if (status == 0 && firstFile_.empty()) firstFile_ = path;
    return status;
  }

  // A product can be a model with changes, for example with other parameters. If it has no name of
  // its own, its output file has the same name as that of the model without these changes. Prints a
  // warning if such a file exists and will be replaced.
  void warnOfModelsResult() const {
    const ddplComponent* head = file_->model;
    const std::string modelFile = dtarnDplSource(head->location).fileName();
    const bool hasOwnName = dpgStricmp(dtarnDplFileName(head).c_str(), modelFile.c_str()) != 0;
    if (hasOwnName || *dpgEmptyIfNull(file_->outputName) || !holdsChanges(head)) return;
    const dvfFile* file = job_->file;
    std::string result = dvfFileOutputPath(file, file->outputName, "kss");
    if (file->packageDirectory) {
      const dpgOwned<char> package(
          dpgFileNameBuild(file->packageDirectory, file->outputName, "ksz"));
      result = package.get();
    }
    if (!dpgFileExists(result.c_str())) return;
    dpgWarning(1,
               "%s is replaced, which may show the model without these changes: give the product a "
               "name of its own (dst)\n",
               result.c_str());
  }

  // ---- The models' own files

  bool backUp(const ddplComponent* component) {
    const char* name = dtarnDplComponentName(component);
    if (!component->client) {
      dpgError(56191, 1, "Zemhandle not given for component [%s] - cannot generate output\n", name);
      return false;
    }
    std::string folder = backups_->path();
    dpgFileNameToBackslashes(folder.data());
    if (ZemMdlnameBackup(modelOf(component), dtarnWide(folder.c_str()).c_str()) != 0) {
      dpgError(56193, 1, "CAD Action: ZemMdlnameBackup failed for component [%s]\n", name);
      return false;
    }
    monitorJob(std::string("Backup component [") + name + "] successfully.\n");
    return true;
  }

  // Returns whether the product-link description, the file that says what to make of each
  // component, asks for the model file of the component and names it.
  static bool isUploaded(const ddplComponent* component) {
    return (component->actions & DDPL_ACTION_UPLOAD) && component->destination;
  }
  static bool isBelowUploaded(const ddplComponent* component) {
    const ddplComponent* user = component->parent;
    return user && (isUploaded(user) || isBelowUploaded(user));
  }

  // Makes the host write the model file of an uploaded component and those of all models that it
  // uses. So nothing is left to do for the uploaded components below it, except for drawings.
  void backUpUploaded(ddplComponent* component) {
    if (isBackedUp(component)) hasBackups_ &= backUp(component);
  }
  static bool isBackedUp(const ddplComponent* component) {
    return component->client && component->kind != DDPL_DRAWING && isUploaded(component) &&
           !isBelowUploaded(component);
  }

  // Adds the models that the recipe's search paths lead to, so that the uploaded ones can be opened
  // without these paths.
  void backUpFound(ddplComponent* component) {
    if (!isBackedUp(component)) return;
    isIncomplete_ |= !dtarnFoundModelsSave(job_, modelOf(component), backups_->path());
  }

  // Returns whether the model file of the component must differ from its source file. This is so if
  // the product-link description, the file that says what to make of each component, changes the
  // component's parameters, or if it renames or leaves out components of an assembly.
  static bool isChanged(const ddplComponent* component) {
    if (component->parameters) return true;
    for (const ddplComponent* child = component->children; child; child = child->next) {
      if (child->kind != DDPL_COMPONENT) continue;
      const ddplState* states = child->states;
      const auto kept = std::count(states, states + child->idCount, DDPL_STATE_NORMAL);
      if (child->destination || kept < child->idCount) return true;
    }
    return false;
  }

  static bool holdsChanges(const ddplComponent* component) {
    if (isChanged(component)) return true;
    for (const ddplComponent* child = component->children; child; child = child->next) {
      if (holdsChanges(child)) return true;
    }
    return false;
  }

  // Makes the host write the changed models into a temporary folder, and lists in `models_` which
  // files bringModels has to move from there. The output folder may contain files of unrelated
  // models. If one of them has the same name, or if the host hasn't written a file, an error is
  // reported and the result is false, so the caller makes no outputs. If the host can't write the
  // models at all, an error is reported, but the result is true, so the caller goes on with the
  // other outputs.
  bool collectModels() {
    backups_.emplace("tarn2ksd");
    if (!*backups_) return true;
    visit<&Outputs::backUpUploaded>();
    if (!hasBackups_) return true;
    visit<&Outputs::collectModelFile>();
    // Beside the original models, the search paths go on finding the others, also when they change.
    if (!writesToSources_) visit<&Outputs::backUpFound>();
    return !isIncomplete_ && keepOtherModels();
  }

  // Moves the files of the changed models into the output folder. Returns false after an error. If
  // a file there would have to be replaced that isn't from an earlier job, nothing is moved.
  bool bringModels() {
    std::string inTheWay;
    // If the user saves a model under a new name while the job runs, his file stays.
    const auto target = [this](const std::string& name, bool isNew) {
      return startFile(name, isNew ? DVF_OUTPUT_FILE_EXTRA : DVF_OUTPUT_FILE_SOURCES);
    };
    if (dpgJobFilesBring(heldFolder(), models_, &inTheWay, target)) return true;
    return !inTheWay.empty() && refuse(outputFolder() + dpgFileNameSkipPath(inTheWay.c_str()));
  }

  static bool refuse(const std::string& path) {
    dpgError(DTARN_ERROR_MODEL_STAYS, 1,
             "%s stays as it is: the model of this order needs a name of its own (dst)\n",
             path.c_str());
    return false;
  }

  // Finds the model file that the host has written for the component. If the product-link
  // description, which says what to make of each component, asks for this file, lists it in
  // `models_`, so that it is moved to the output folder.
  void collectModelFile(ddplComponent* component) {
    if (!component->client) return;
    const bool isWanted = component->actions & DDPL_ACTION_UPLOAD;
    if (component->kind == DDPL_DRAWING) {
      if (!isWanted) return;
      if (component->destination) backUp(component);
    }
    if (!component->fullPath) {
      dpgError(56194, 1, "CAD Action: Source file name not set for component [%s]\n",
               dtarnDplComponentName(component));
      return;
    }
    const std::string origin = component->fullPath;
    const std::string folder = origin.substr(0, origin.rfind('/') + 1);
    writesToSources_ |= plat::SameFile(folder.c_str(), outputFolder().c_str());
    const std::string made = dtarnModelNameExtGet(modelOf(component));
    const std::string path = backups_->path() + made;
    const dpgOwned<char> source(
        drcpFileCreateSourceName(job_->file->recipe, path.c_str(), nullptr, nullptr, nullptr));
    const dpgOwned<char> name(drcpFileFindSourceFile(job_->file->recipe, source.get(), nullptr));
    monitorStart("Searching for CAD [" + origin + "] -> [" + source.get() + "] -> [" +
                 dpgShown(name.get()) + "]\n");
    // The host may have written the name in upper or lower case, so the real spelling is looked up.
    std::string found = plat::ExistingPath(dpgEmptyIfNull(name.get()));
    // `found` is the component's model file. `isBackup` tells whether this is the file that the
    // host has just written into the temporary folder `backups_`. If the host hasn't written one,
    // the search above may have found a file with the same name in another folder.
    const bool isBackup = found.starts_with(backups_->path());
    if (isWanted && component->destination) {
      const char* wanted = dpgFileNameSkipPath(component->destination);
      const std::string target = dtarnDplSource(wanted).type == -1 ? made : wanted;
      if (!isBackup) {
        found = backups_->path() + target;
        if (isChanged(component)) {
          dpgError(DTARN_ERROR_NO_CHANGED_MODEL, 1,
                   "The host has left no file of the changed [%s]\n",
                   dtarnDplComponentName(component));
          isIncomplete_ = true;
          return;
        }
        if (dpgFileCopy(found.c_str(), origin.c_str()) != 0) {
          isIncomplete_ = true;
          return;
        }
      }
      models_.push_back({found, target});
      brought_[component] = target;
      return;
    }
    if (isWanted) {
      dpgError(56195, 1, "CAD Action: No dst name set for component [%s]\n",
               dtarnDplComponentName(component));
    }
    const std::string before = dtarnNameWithoutVersion(dpgFileNameSkipPath(origin.c_str()));
    const bool isRenamed = dpgStricmp(made.c_str(), before.c_str()) != 0;
    if (isBackup && (isRenamed || isChanged(component))) {
      changed_[dpgFileNameSkipPath(found.c_str())] = origin;
    }
  }

  // Returns whether the product-link description, the file that says what to make of each component,
  // gives the model of a component of this assembly a new name.
  static bool usesRenamed(ZemMdl assembly) {
    const std::vector<ZemFeature> components = dtarnComponentsOf(assembly, false);
    return std::any_of(components.begin(), components.end(), [](const ZemFeature& component) {
      ZemMdl used = nullptr;
      return ZemAsmcompMdlGet(&component, &used) == 0 && dtarnDplHasRenamed(used);
    });
  }

  // An assembly in which a component has a new name is changed as well, even if the product-link
  // description (the file that says what to make of each component) doesn't list the assembly. Adds
  // these assemblies to `changed_`.
  void addUsersOfRenamed() {
    for (const ZemMdl model : dtarnSessionModels()) {
      int type = 0;
      std::string origin;
      if (ZemMdlTypeGet(model, &type) != 0 || type != ZEM_MDL_ASSEMBLY || !usesRenamed(model) ||
          dtarnObjectGetInfo(model, &origin, nullptr, nullptr) != 0) {
        continue;
      }
      const std::string name = dtarnNameWithoutVersion(dpgFileNameSkipPath(origin.c_str()));
      const std::string found = plat::ExistingPath(backups_->path() + name);
      changed_.try_emplace(dpgFileNameSkipPath(found.c_str()), origin);
    }
  }

  // The host also writes models that the assemblies need, but that the product-link description
  // doesn't rename. (It is the file that says what to make of each component.) Lists their files in
  // `models_`, so that they are moved to the output folder. An existing file of an unchanged model
  // is kept there. If an existing file would have to be replaced by a changed model, reports an
  // error and returns false.
  bool keepOtherModels() {
    addUsersOfRenamed();
    std::set<std::string> named;
    for (const dpgJobFile& model : models_) named.insert(model.from);
    const std::string folder = outputFolder();
    for (const plat::FoundFile& found : plat::Find(backups_->path() + "*")) {
      const std::string& name = found.name;
      if (named.contains(backups_->path() + name)) continue;
      const std::string there = plat::ExistingVersion(dtarnNameWithoutVersion(folder + name));
      const auto changed = changed_.find(name);
      const bool isChanged = changed != changed_.end();
      const bool isOrigin = isChanged && plat::SameFile(there.c_str(), changed->second.c_str());
      const bool isLeft = dpgJobFilesHas(folder, dpgFileNameSkipPath(there.c_str())) && !isOrigin;
      if (!there.empty() && !isLeft) {
        if (!isChanged && writesToSources_) continue;
        if (isChanged || dpgFileNameSkipPath(there.c_str()) != name) return refuse(there);
      }
      models_.push_back({backups_->path() + name, name});
    }
    return true;
  }

  // ---- Other formats

  bool exportVrml(const ddplComponent* component) {
    if (component->kind != DDPL_COMPONENT || isDrawing(component)) {
      dpgError(56196, 1, "VRML export does not support drawings and layouts\n");
      return false;
    }
    monitorStart("VRML export to [" + outputFolder() + "]\n");
    const dtarnWorkFolder folder;
    std::string made = folder.path().substr(0, folder.path().rfind('/'));
    dpgFileNameToBackslashes(made.data());
    if (folder.isReady() &&
        ZemExportVRML(nullptr, modelOf(component), nullptr, dtarnWide(made.c_str()).c_str()) == 0) {
      bool isWhole = true;
      for (const plat::FoundFile& file : plat::Find(folder.path() + "*")) {
        isWhole &= bring(folder.path() + file.name, file.name) == 0;
      }
      // The host names the VRML file after the model.
      const std::string file = outputFolder() + dtarnDplBaseName(component) + ".wrl";
      if (dpgFileExists(dvfFileWrittenOutput(job_->file, file).c_str())) note(file, 0);
      if (isWhole) return true;
    }
    dpgError(56198, 1, "Failed to generate VRML file for [%s]\n", dtarnDplComponentName(component));
    return false;
  }

  // Moves the file `made` to the output folder and names it `name`. Returns 0 on success.
  int bring(const std::string& made, const std::string& name) {
    // If a file is started but can't be written or moved into place, the whole job fails. So a move
    // that can't succeed is tried without starting a file, and only reports why.
    const bool canMove =
        dpgFileExists(made.c_str()) && !dpgIsDirectory((outputFolder() + name).c_str());
    const std::string path = canMove ? startFile(name) : heldFolder() + name;
    return path.empty() ? -1 : dpgFileMove(path.c_str(), made.c_str());
  }

  // Returns the name for an exported file of a component, such as "cover.igs". If this order makes a
  // file of that name for another component, returns the next free one, such as "cover_2.igs": a
  // drawing is often called like the part that it shows. Two formats of one component can share a
  // name; the file of the latter then stays.
  std::string fileNameFor(const ddplComponent* component, const std::string& base,
                          const std::string& extension) {
    std::string name = base + "." + extension;
    for (int number = 2; exported_.try_emplace(name, component).first->second != component;
         number++) {
      name = base + "_" + std::to_string(number) + "." + extension;
    }
    return name;
  }

  // Calls `make`, in which the host must write a file with the name `written`. Moves this file to
  // the output folder and names it `name`. Returns 0 on success.
  int makeFile(const std::string& written, const std::string& name,
               const std::function<int()>& make) {
    monitorSession("Export to [" + outputFolder() + "] [" + name + "]\n");
    const dtarnWorkFolder folder;
    if (!folder.isReady()) return ZEM_TK_INVALID_DIR;
    const int status = make();
    if (status != 0) return status;
    const std::string source = plat::ExistingPath(folder.path() + written);
    return note(outputFolder() + name, bring(source, name));
  }

  int write(ZemMdl model, int format, const std::string& written, const std::string& name) {
    return makeFile(written, name, [&] {
      return ZemOutputFileMdlnameWrite(model, dtarnWide(written.c_str()).c_str(), format, nullptr,
                                       nullptr, nullptr, nullptr);
    });
  }

  // Makes the host write each sheet of a component's drawing into a file, which it calls `written`.
  // The files come into the output folder as "plan.dxf", "plan_2.dxf" and so on, where `base` is
  // "plan" and `extension` is "dxf". Returns 0 if all sheets could be written.
  int writeSheets(const ddplComponent* component, ZemMdl drawing, int format,
                  const std::string& written, const std::string& base,
                  const std::string& extension) {
    const std::string first = fileNameFor(component, base, extension);
    int count = 0, current = 1;
    if (ZemDrawingSheetsCount(drawing, &count) != 0 || count < 2) {
      return write(drawing, format, written, first);
    }
    const std::string stem = first.substr(0, first.size() - extension.size() - 1);
    ZemDrawingCurrentSheetGet(drawing, &current);
    int result = 0;
    for (int sheet = 1; sheet <= count; sheet++) {
      const std::string name =
          sheet == 1 ? first
                     : fileNameFor(component, stem + "_" + std::to_string(sheet), extension);
      int status = ZemDrawingCurrentSheetSet(drawing, sheet);
      if (status == 0) status = write(drawing, format, written, name);
      if (status != 0) result = status;
    }
    ZemDrawingCurrentSheetSet(drawing, current);
    return result;
  }

  bool exportIges(const ddplComponent* component, const std::string& base) {
    const ZemMdl model = modelOf(component);
    const bool hasSheets = isDrawing(component);
    std::string written = base;
    dtarnModelPath path;
    if (hasSheets && dtarnModelPathGet(model, &path) == 0) written = dpgLowered(path.name);
    written += ".igs";
    const int status =
        hasSheets ? writeSheets(component, model, ZEM_FILE_IGES_2D, written, base, "igs")
                  : write(model, ZEM_FILE_IGES_3D, written, fileNameFor(component, base, "igs"));
    if (status == 0) return true;
    dpgError(56202, 1, "Failed to generate IGES file for [%s]\n", dtarnDplComponentName(component));
    return false;
  }

  bool exportNeutral(const ddplComponent* component, const Format& format,
                     const std::string& base) {
    if (component->kind != DDPL_COMPONENT || isDrawing(component)) {
      dpgError(56204, 1, "%s export only supports part or assembly\n", format.label);
      return false;
    }
    const int status = write(modelOf(component), format.format, base + "." + format.extension,
                             fileNameFor(component, base, format.extension));
    if (status == 0) return true;
    dpgError(56205, 1, "Failed to generate %s file for [%s] (err = %d)\n", format.label,
             dtarnDplComponentName(component), status);
    return false;
  }

  // ---- Drawings

  void makeDrawings(const ddplComponent* component, const std::string& base) {
    if (isDrawing(component)) return exportDrawing(component, modelOf(component), base);
    if (component->kind != DDPL_COMPONENT) {
      dpgError(56209, 1, "Export of DWG/DXF only supports asm, prt & drw\n");
      return;
    }
    const dtarnTemplateDrawing drawing(modelOf(component), base);
    if (drawing.get()) exportDrawing(component, drawing.get(), base);
  }

  void exportDrawing(const ddplComponent* component, ZemMdl drawing, const std::string& base) {
    const auto check = [&](ddplOutput output, int status, int code, const char* message) {
      count(output, status == 0);
      if (status != 0) dpgError(code, 1, message, dtarnDplComponentName(component));
    };
    const auto exportAs = [&](int format, const std::string& extension) {
      return writeSheets(component, drawing, format, base + "." + extension, base, extension);
    };
    if (component->actions & DDPL_ACTION_DWG) {
      check(DDPL_OUTPUT_DWG, exportAs(ZEM_FILE_DWG, "dwg"), 56206,
            "Failed to generate DWG file for [%s]\n");
    }
    if (component->actions & DDPL_ACTION_DXF) {
      check(DDPL_OUTPUT_DRAWINGS, exportAs(ZEM_FILE_DXF, "dxf"), 56208,
            "Failed to generate DXF file for [%s]\n");
    }
    if (component->actions & DDPL_ACTION_TIFF) {
      check(DDPL_OUTPUT_DRAWINGS,
            print(drawing, base + ".tif", fileNameFor(component, base, "tif")), 56207,
            "Failed to generate TIFF file for [%s]\n");
    }
  }

  int print(ZemMdl drawing, const std::string& written, const std::string& name) {
    return makeFile(written, name, [&] { return dtarnDplTiffPrint(drawing, written); });
  }

  ddplFile* file_;
  dtarnFile* job_;
  bool writesToSources_ = false;  // the host has loaded models from the output folder
  // A temporary folder into which the host writes the models. It can't write them into the output
  // folder, because that may contain others with the same names.
  std::optional<dpgTemporaryFolder> backups_;
  bool hasBackups_ = true;     // the host could write all of them
  bool isIncomplete_ = false;  // the file of a wanted model is missing
  std::string firstFile_;
  std::map<std::string, const ddplComponent*> exported_;  // by the names of the exported files
  std::vector<dpgJobFile> models_;                        // to be moved to the output folder
  // The product-link description, the file that says what to make of each component, asks for the
  // model files of some components. These are the components, and the names of their model files in
  // the output folder.
  std::map<const ddplComponent*, std::string> brought_;
  // Models that the product-link description changes, but whose files it doesn't ask for by name.
  // (It is the file that says what to make of each component.) The key is the name of the file that
  // the host wrote, the value is the path of the source file.
  std::map<std::string, std::string> changed_;
};

void allowRenames() {
  static bool isTried = false;
  if (std::exchange(isTried, true)) return;
  if (dtarnConfigoptSet("let_tarn_rename_pdm_objects", "yes") != 0) {
    dpgError(56210, 1, "Failed to set config option \"let_tarn_rename_pdm_objects\" to yes\n");
  }
}

// Chooses the simplified representation in which the assembly is converted, that is, with which of
// its components. Its name comes from the product-link description (the file that says what to make
// of each component) or from the recipe. `isActive` tells that the assembly was already loaded in
// this representation. Returns false after it has reported an error.
bool chooseRepresentation(const dtarnFile* job, bool isActive) {
  dtarnState.simprepNamed = false;
  const dtarnModel* model = job->model;
  const char* name = job->file->rootSource ? dpgEmptyIfNull(job->file->rootSource->form) : "";
  if (!*name || !dtarnModelIsAssembly(model)) return true;
  const int status = dtarnRepresentationUse(job, isActive ? "" : name);
  if (status == 0) return true;
  dpgError(56054, 1, "Failure to retrieve component %s simp-rep %s\n", model->modelName.c_str(),
           name);
  return false;
}

// The request to carry out a product-link description, the file that says what to make of each
// component, can also choose a variant of the product's model and a representation. Adds these to
// the name of the model, unless the description chooses others itself.
void addChoices(const ddplFile* file) {
  ddplComponent* head = file->model;
  if (!head->location) return;
  const dtarnDplSource source(head->location);
  const dpgOwned<char> name(
      dpgSourceNameCreate(source.file.c_str(), nullptr, dpgNullIfEmpty(source.workspace),
                          source.part.empty() ? file->part : source.part.c_str(),
                          source.form.empty() ? file->form : source.form.c_str()));
  if (name) dpgReplaceText(&head->location, name.get());
}

// Creates the job that converts the whole product. `file` is the product-link description, which
// says what to make of each component. The job's model is the one that was created for the topmost
// component.
dtarnFile* createJob(const ddplFile* file) {
  const ddplComponent* head = file->model;
  const dtarnDplSource source(head->location);
  const std::string name = source.workspace.empty() ? source.path(file->file) : source.file;
  const std::string outputName = *dpgEmptyIfNull(file->outputName) ? file->outputName
                                 : head->destination               ? dtarnDplBaseName(head)
                                                                   : "";
  dtarnFile* job = dtarnFileConvertInit(
      file->recipe, name.c_str(), dpgNullIfEmpty(source.workspace), dpgNullIfEmpty(source.part),
      dpgNullIfEmpty(source.form), dpgNullIfEmpty(outputName), file->outputDirectory);
  if (!job) return nullptr;
  dtarnModel* model = job->model;
  model->model = model->path.owner = static_cast<ZemMdl>(head->client);
  if (model->mode == DTARN_MODE_MINIMUM) model->mode = DTARN_MODE_COMPONENT;
  model->featureFlags = DTARN_FEATURE_UNKNOWN;  // dtarnLoadedModelRead finds them out
  if ((job->textureFlags & DTARN_TEXTURE_MODIFY_PATH) && !model->directory.empty()) {
    dtarnTexturePathSet(model->directory.c_str());
  }
  // The steps of a process show representations of their own.
  const bool isRead = dtarnLoadedModelRead(job);
  const bool isActive = !source.form.empty() && !(model->featureFlags & DTARN_FEATURE_PROCESS);
  if (!isRead || !chooseRepresentation(job, isActive)) {
    dtarnFileFree(job);
    return nullptr;
  }
  job->convDrawingModels = 0;
  if (job->convCables && dtarnThickCablesEnable() == -1) {
    dpgWarning(1, "Action Load: Failed to enable thick cables\n");
  }
  return job;
}

// A product-link description says how to change models. This data is kept as long as the host has
// the changed models in memory.
struct ModelsAtWork {
  dtarnUsersModels others;
  dpgTemporaryFolder folder{"tarnd"};          // the host writes files for renamed models here
  std::unordered_map<ZemMdl, bool> concerned;  // earlier results of dtarnDplConcerns
  std::set<ZemMdl> renamed;
};
std::unique_ptr<ModelsAtWork> modelsAtWork;

void noteConcerned(ddplFile* file) {
  const auto note = [](ddplFile*, ddplComponent* component, void*) {
    const auto model = static_cast<ZemMdl>(component->client);
    if (model) modelsAtWork->concerned[model] = true;
    if (model && component->destination) modelsAtWork->renamed.insert(model);
    return 1;
  };
  iddplComponentVisitComponents(file, file->model, note, true, true, nullptr);
}

// The host calls this function for each feature of an assembly. Returns -1, so that the host stops,
// if the feature is a component that the product-link description changes or converts, or if it
// contains such a component. Otherwise returns 0.
int findConcerned(const ZemFeature* feature, int, void*) {
  return dtarnVisitAnswer([feature] {
    ZemMdl model = nullptr;
    return !dtarnIsComponent(feature) || ZemAsmcompMdlGet(feature, &model) != 0 ||
           !dtarnDplConcerns(model);
  });
}

}  // namespace

bool dtarnDplIsAtWork() { return modelsAtWork != nullptr; }
void dtarnDplRelease() { modelsAtWork.reset(); }

bool dtarnDplHasRenamed(ZemMdl model) {
  return modelsAtWork && modelsAtWork->renamed.contains(model);
}

bool dtarnDplConcerns(ZemMdl model) {
  if (!modelsAtWork || !model) return false;
  const auto [known, isNew] = modelsAtWork->concerned.try_emplace(model, false);
  // A variant from a family table is in the file of its generic model.
  ZemMdl generic = nullptr;
  if (isNew && ZemFaminstanceGenericGet(model, 0, &generic) == 0 && dtarnDplHasRenamed(generic)) {
    return known->second = true;
  }
  int type = 0;
  if (!isNew || ZemMdlTypeGet(model, &type) != 0 || type != ZEM_MDL_ASSEMBLY) return known->second;
  const bool concerns = ZemSolidFeatVisit(model, findConcerned, nullptr, nullptr) == -1;
  return modelsAtWork->concerned[model] = concerns;
}

int dtarnDplFileConvert(ddplFile* file) {
  allowRenames();
  modelsAtWork = std::make_unique<ModelsAtWork>();
  if (!modelsAtWork->folder) {
    dpgError(56067, 1, "Failed to create temporary directory\n");
    return 0;
  }
  addChoices(file);
  if (dtarnDplGenerate(file, modelsAtWork->folder.path(), modelsAtWork->others) != 0) return 0;
  noteConcerned(file);
  const ddplComponent* head = file->model;
  if (!head->client) {
    dpgError(56212, 1, "Zemhandle not given head component [%s] - cannot generate output\n",
             dtarnDplComponentName(head));
    return 0;
  }
  dtarnState.firstModel = static_cast<ZemMdl>(head->client);
  dtarnFile* job = createJob(file);
  if (!job) {
    dpgError(56213, 1, "Failed to initialize output data\n");
    return 0;
  }
  for (const ZemMdl model : modelsAtWork->renamed) {
    std::string name;
    if (dtarnObjectGetInfo(model, &name, nullptr, nullptr) == 0) {
      dvfFileSourceIsRenamed(job->file, name.c_str());
    }
  }
  Outputs(file, job).makeAll();
  dtarnFileFree(job);
  return 0;
}
