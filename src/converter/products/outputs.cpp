#include "converter/products/outputs.h"

#include <functional>
#include <optional>
#include <set>
#include <string>

#include "converter/client/host.h"
#include "converter/drawings/drawing.h"
#include "converter/drawings/print.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/entry/job.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/session.h"
#include "converter/entry/work_folder.h"
#include "converter/models/feature.h"
#include "converter/products/names.h"
#include "converter/products/template_drawing.h"
#include "converter/products/variants.h"
#include "driver/ddpl/file.h"
#include "driver/ddpl/tree.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/temporary_folder.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/source.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/directory_list.h"
#include "structure/dvf/names/output_files.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/source.h"

namespace {

constexpr dtarnMonitorLine monitorStart = {DTARN_MONITOR_START};
constexpr dtarnMonitorLine monitorJob = {DTARN_MONITOR_JOB};
constexpr dtarnMonitorLine monitorSession = {DTARN_MONITOR_SESSION};

// Exports that the host makes under a name with this extension, in this order.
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
    if (file_->actions & DDPL_ACTION_UPLOAD) {
      backups_.emplace("tarn2ksd");
      wantsModels_ = *backups_ && backUp(file_->model);
    }
    iddplComponentVisitComponents(
        file_, file_->model,
        [](ddplFile*, ddplComponent* component, void* data) {
          static_cast<Outputs*>(data)->make(component);
          return 1;
        },
        true, true, this);
    if (wantsModels_) keepOtherModels();
    if (file_->outputs[DDPL_OUTPUT_KSTEL] == 0) {
      setMainOutput(firstFile_);
    } else if (!writeStructure()) {
      file_->outputs[DDPL_OUTPUT_KSTEL] = 0;
    }
  }

 private:
  std::string outputFolder() const { return std::string(job_->file->outputDirectory.get()) + "/"; }
  static ZemMdl modelOf(const ddplComponent* component) {
    return static_cast<ZemMdl>(component->client);
  }
  void count(ddplOutput output, bool succeeded) { file_->outputs[output] += succeeded; }

  void make(ddplComponent* component) {
    monitorStart(std::string("Creating Output for [") + dtarnDplNameShown(component->source) +
                 "] [" + dtarnDplNameShown(component->destination) + "]\n");
    if (!component->client) return;
    const std::string path = dpgEmptyIfNull(component->fullPath);
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    writesToSources_ |= plat::SameFile(folder.c_str(), outputFolder().c_str());
    const uint32_t actions = component->actions;
    if (wantsModels_) {
      if (component->kind == DDPL_DRAWING && (actions & DDPL_ACTION_UPLOAD)) backUp(component);
      count(DDPL_OUTPUT_CAD_FILES, collectModelFile(component));
    }
    if (actions & DDPL_ACTION_VRML) count(DDPL_OUTPUT_VRML, exportVrml(component));
    if (actions & DDPL_ACTION_KSTEL) count(DDPL_OUTPUT_KSTEL, convert(component));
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

  // A drawing becomes a node of its own, with instances below the component that it shows.
  bool convertDrawing(ddplComponent* component) {
    const std::string base = dtarnDplBaseName(component);
    dtarnModel drawing;
    drawing.model = drawing.secondModel = modelOf(component);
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

  // Below every model of this name. False when there is none in the structure file.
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

  bool writeStructure() {
    std::string main;
    if (dvfFileGenerateOutput(job_->file) != 1 || !dvfFileMoveOutputs(job_->file, &main)) {
      return false;
    }
    setMainOutput(main);
    return true;
  }

  static void setMainOutput(const std::string& path) {
    dvconOutputFileSet(nullptr);
    dvconOutputFileSet(path.c_str());
  }

  // `status` of bringing a file there: the first one stands for the job when there is no structure file.
  int note(const std::string& path, int status) {
    if (status == 0 && firstFile_.empty()) firstFile_ = path;
    return status;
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

  // A product that is written needs the models below it.
  static bool isPartOfUpload(const ddplComponent* component) {
    const ddplComponent* user = component->parent;
    return user && ((user->actions & DDPL_ACTION_UPLOAD) || isPartOfUpload(user));
  }

  // The host has written the file under the component's name. One that nobody wants goes again.
  bool collectModelFile(ddplComponent* component) {
    const bool isWanted = component->actions & DDPL_ACTION_UPLOAD;
    if (component->kind == DDPL_DRAWING && !isWanted) return false;
    if (!component->fullPath) {
      dpgError(56194, 1, "CAD Action: Source file name not set for component [%s]\n",
               dtarnDplComponentName(component));
      return false;
    }
    const std::string path = backups_->path() + dtarnDplFileName(component);
    const dpgOwned<char> source(
        drcpFileCreateSourceName(job_->file->recipe, path.c_str(), nullptr, nullptr, nullptr));
    const dpgOwned<char> name(drcpFileFindSourceFile(job_->file->recipe, source.get(), nullptr));
    monitorStart(std::string("Searching for CAD [") + component->fullPath + "] -> [" +
                 source.get() + "] -> [" + dpgShown(name.get()) + "]\n");
    // The host may spell it in its own way.
    const std::string found = plat::ExistingPath(dpgEmptyIfNull(name.get()));
    // A search may go on in other folders.
    const bool isBackup = found.starts_with(backups_->path());
    if (isWanted && !component->destination) {
      dpgError(56195, 1, "CAD Action: No dst name set for component [%s]\n",
               dtarnDplComponentName(component));
    }
    if (!isWanted || !component->destination) {
      if (!isBackup) return false;
      if (!isPartOfUpload(component)) {
        dpgRemove(found.c_str());
      } else if (component->parameters) {
        changed_.insert(dpgFileNameSkipPath(found.c_str()));
      }
      return false;
    }
    const std::string target = outputFolder() + dpgFileNameSkipPath(component->destination);
    return note(target, isBackup ? dpgFileMove(target.c_str(), found.c_str())
                                 : dpgFileCopy(target.c_str(), component->fullPath)) == 0;
  }

  // Models without a name of their own come along with those that use them, but never in place of a
  // model that was there before the job.
  void keepOtherModels() {
    char** names = nullptr;
    const int32_t count = dvfFileListDirectory(backups_->path().c_str(), &names);
    if (count < 0) {
      dpgError(56193, 1, "CAD Action: Failed to list the backups in [%s]\n",
               backups_->path().c_str());
      return;
    }
    for (int32_t i = 0; i < count; i++) {
      const std::string target = outputFolder() + names[i];
      const bool isSource =
          writesToSources_ && !plat::ExistingVersion(dtarnNameWithoutVersion(target)).empty();
      if (!isSource) {
        dpgFileMove(target.c_str(), (backups_->path() + names[i]).c_str());
      } else if (changed_.contains(names[i])) {
        dpgWarning(1, "%s stays as it is: the changed model needs a name of its own (dst)\n",
                   target.c_str());
      }
    }
    dvfFileFreeStringArray(count, names);
  }

  // ---- Other formats

  bool exportVrml(const ddplComponent* component) {
    if (component->kind != DDPL_COMPONENT) {
      dpgError(56196, 1, "VRML export does not support drawings and layouts\n");
      return false;
    }
    std::string folder = job_->file->outputDirectory.get();
    monitorStart("VRML export to [" + folder + "]\n");
    dpgFileNameToBackslashes(folder.data());
    if (ZemExportVRML(nullptr, modelOf(component), nullptr, dtarnWide(folder.c_str()).c_str()) ==
        0) {
      // The host has named it after the model.
      const std::string file = outputFolder() + dtarnDplBaseName(component) + ".wrl";
      if (dpgFileExists(file.c_str())) note(file, 0);
      return true;
    }
    dpgError(56198, 1, "Failed to generate VRML file for [%s]\n", dtarnDplComponentName(component));
    return false;
  }

  // `make` has the host write `written`, which becomes `name` in the output folder. The status.
  int makeFile(const std::string& written, const std::string& name,
               const std::function<int()>& make) {
    monitorSession("Export to [" + outputFolder() + "] [" + name + "]\n");
    const dtarnWorkFolder folder;
    if (!folder.isReady()) return ZEM_TK_INVALID_DIR;
    const int status = make();
    if (status != 0) return status;
    const std::string target = outputFolder() + name;
    const std::string source = plat::ExistingPath(folder.path() + written);
    return note(target, dpgFileMove(target.c_str(), source.c_str()));
  }

  int write(ZemMdl model, int format, const std::string& written, const std::string& name) {
    return makeFile(written, name, [&] {
      return ZemOutputFileMdlnameWrite(model, dtarnWide(written.c_str()).c_str(), format, nullptr,
                                       nullptr, nullptr, nullptr);
    });
  }

  bool exportIges(const ddplComponent* component, const std::string& base) {
    const bool isDrawing = component->kind == DDPL_DRAWING;
    std::string written = base;
    dtarnModelPath path;
    if (isDrawing && dtarnModelPathGet(modelOf(component), &path) == 0) {
      written = dpgLowered(path.name);
    }
    if (write(modelOf(component), isDrawing ? ZEM_FILE_IGES_2D : ZEM_FILE_IGES_3D, written + ".igs",
              base + ".igs") == 0) {
      return true;
    }
    dpgError(56202, 1, "Failed to generate IGES file for [%s]\n", dtarnDplComponentName(component));
    return false;
  }

  bool exportNeutral(const ddplComponent* component, const Format& format,
                     const std::string& base) {
    if (component->kind != DDPL_COMPONENT) {
      dpgError(56204, 1, "%s export only supports part or assembly\n", format.label);
      return false;
    }
    const std::string name = base + "." + format.extension;
    const int status = write(modelOf(component), format.format, name, name);
    if (status == 0) return true;
    dpgError(56205, 1, "Failed to generate %s file for [%s] (err = %d)\n", format.label,
             dtarnDplComponentName(component), status);
    return false;
  }

  // ---- Drawings

  void makeDrawings(const ddplComponent* component, const std::string& base) {
    if (component->kind == DDPL_DRAWING) return exportDrawing(component, modelOf(component), base);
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
    const auto exportAs = [&](int format, const std::string& name) {
      return write(drawing, format, name, name);
    };
    if (component->actions & DDPL_ACTION_DWG) {
      check(DDPL_OUTPUT_DWG, exportAs(ZEM_FILE_DWG, base + ".dwg"), 56206,
            "Failed to generate DWG file for [%s]\n");
    }
    if (component->actions & DDPL_ACTION_DXF) {
      check(DDPL_OUTPUT_DRAWINGS, exportAs(ZEM_FILE_DXF, base + ".dxf"), 56208,
            "Failed to generate DXF file for [%s]\n");
    }
    if (component->actions & DDPL_ACTION_TIFF) {
      check(DDPL_OUTPUT_DRAWINGS, print(drawing, base + ".tif"), 56207,
            "Failed to generate TIFF file for [%s]\n");
    }
  }

  int print(ZemMdl drawing, const std::string& name) {
    return makeFile(name, name, [&] { return dtarnDplTiffPrint(drawing, name); });
  }

  ddplFile* file_;
  dtarnFile* job_;
  bool wantsModels_ = false;
  bool writesToSources_ = false;  // the host has loaded models from the output folder
  // Where the host writes the models: the output folder may hold others of the same names.
  std::optional<dpgTemporaryFolder> backups_;
  std::string firstFile_;
  std::set<std::string> changed_;  // files there of changed models without a name of their own
};

void allowRenames() {
  static bool isTried = false;
  if (std::exchange(isTried, true)) return;
  if (dtarnConfigoptSet("let_tarn_rename_pdm_objects", "yes") != 0) {
    dpgError(56210, 1, "Failed to set config option \"let_tarn_rename_pdm_objects\" to yes\n");
  }
}

// The context of the head's conversion, with its model.
dtarnFile* createJob(const ddplFile* file) {
  const ddplComponent* head = file->model;
  const dtarnDplSource source(head->location);
  std::string name = source.file;
  if (source.workspace.empty() && !name.starts_with('/')) {
    const std::string description = file->file;
    name.insert(0, description.substr(0, description.rfind('/') + 1));
  }
  const std::string outputName = *dpgEmptyIfNull(file->outputName) ? file->outputName
                                 : head->destination               ? dtarnDplBaseName(head)
                                                                   : "";
  dtarnFile* job = dtarnFileConvertInit(
      file->recipe, name.c_str(), dpgNullIfEmpty(source.workspace), dpgNullIfEmpty(source.part),
      dpgNullIfEmpty(source.form), dpgNullIfEmpty(outputName), file->outputDirectory);
  if (!job) return nullptr;
  dtarnModel* model = job->model;
  model->model = model->secondModel = model->path.owner = static_cast<ZemMdl>(head->client);
  ZemMdlTypeGet(model->model, &model->modelType);
  if (model->mode == DTARN_MODE_MINIMUM) model->mode = DTARN_MODE_COMPONENT;
  if (dtarnModelIsAssembly(model)) dtarnAssemblyTestForFeature(job);
  dtarnState.simprepNamed = !source.form.empty();
  job->convDrawingModels = 0;
  if (job->convCables && dtarnThickCablesEnable() == -1) {
    dpgWarning(1, "Action Load: Failed to enable thick cables\n");
  }
  return job;
}

}  // namespace

int dtarnDplFileConvert(ddplFile* file) {
  allowRenames();
  const dtarnUsersModels others;
  const dpgTemporaryFolder folder("tarnd");
  if (!folder) {
    dpgError(56067, 1, "Failed to create temporary directory\n");
    return 0;
  }
  if (dtarnDplGenerate(file, folder.path(), others) != 0) return 0;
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
  Outputs(file, job).makeAll();
  dtarnFileFree(job);
  return 0;
}
