#include "converter/products/variants.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <set>
#include <string_view>

#include "converter/client/host.h"
#include "converter/entry/component.h"
#include "converter/entry/error.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/session.h"
#include "converter/entry/workspace.h"
#include "converter/products/names.h"
#include "converter/products/names_in_use.h"
#include "converter/products/variant.h"
#include "driver/ddpl/file.h"
#include "driver/ddpl/tree.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "structure/dvf/driver_hooks.h"

namespace {

bool isSolid(int32_t type) { return type == ZEM_MDL_ASSEMBLY || type == ZEM_MDL_PART; }

class Generator {
 public:
  Generator(ddplFile* file, const std::string& folder, const dtarnUsersModels& others)
      : file_(file), folder_(folder), others_(others) {}
  Generator(const Generator&) = delete;
  ~Generator() { release(); }

  bool run() {
    return visit(loadComponent, true, 56072, "Failed to load the source model\n") &&
           visit(addToVariant, false, 56061, "Failed to create the model list\n") &&
           loadOtherMembers() && rename() && eraseFamilies() && forEachHead(deleteComponents) &&
           setParameters() && regenerate();
  }

 private:
  using Step = bool (*)(Generator* generator, ddplComponent* component);

  static dtarnVariantUse* useOf(const ddplComponent* component) {
    return static_cast<dtarnVariantUse*>(component->client);
  }

  bool visit(Step step, bool beforeChildren, int errorCode, const char* message) {
    struct Data {
      Generator* generator;
      Step step;
    } data = {this, step};
    const auto visitor = [](ddplFile*, ddplComponent* component, void* given) {
      const auto* data = static_cast<const Data*>(given);
      return data->step(data->generator, component) ? 1 : -1;
    };
    if (iddplComponentVisitComponents(file_, file_->model, visitor, beforeChildren, false, &data) ==
        1) {
      return true;
    }
    // The step has reported what is wrong. That stays the reason of the failure, because
    // dpgErrorGetReason ignores errors after this.
    dpgErrors.jobFailed = true;
    dpgError(errorCode, 1, "%s", message);
    return false;
  }

  // Calls function(use) once for each model that is created. `use` is the component that represents
  // all components with this model. If a call returns false, stops and returns false.
  template <class Function>
  bool forEachHead(Function function) {
    for (const auto& variant : variants_) {
      for (const dtarnVariantUse* use : variant->uses) {
        if (!use->isDuplicate && !function(*use)) return false;
      }
    }
    return true;
  }

  // ---- Loading

  static bool loadComponent(Generator* generator, ddplComponent* component) {
    if (component->kind == DDPL_REFERENCE) {
      dpgError(56056, 1, "dtarn DPL Generator does not support references\n");
      return false;
    }
    if (component->replacement) {
      dpgError(56057, 1, "dtarn DPL Generator does not support replacements\n");
      return false;
    }
    auto use = std::make_unique<dtarnVariantUse>();
    use->component = component;
    const bool isPart = component->parent && component->kind != DDPL_DRAWING;
    use->model = isPart ? findInParent(component) : generator->retrieve(component);
    if (!use->model || !readNames(use.get())) return false;
    if (generator->others_.contains(use->model)) {
      dpgError(DTARN_ERROR_MODEL_IN_USE, 1,
               "Somebody works on [%s], which this description would change\n",
               use->displayName.c_str());
      return false;
    }
    component->client = use.get();
    generator->uses_.push_back(std::move(use));
    return true;
  }

  // If a component is suppressed (switched off) in its assembly, makes the host activate it. If
  // `*found` is null, sets it to the component's model. Returns false after it has reported an
  // error.
  static bool resume(const ZemFeature* feature, ZemMdl* found) {
    int status = 0;
    if (ZemFeatureStatusGet(feature, &status) != 0) {
      dpgError(56049, 1, "Failed to get status of feature %d\n", feature->id);
      return false;
    }
    constexpr int kWithParents = 1;
    if (status == ZEM_FEAT_SUPPRESSED &&
        ZemFeatureResume(feature->owner, &feature->id, 1, &kWithParents, 1) != 0) {
      dpgError(56050, 1, "Failed to resume feature %d\n", feature->id);
      return false;
    }
    if (!*found && ZemAsmcompMdlGet(feature, found) != 0) {
      dpgWarning(1, "Call to ZemAsmcompMdlGet failed in dtarnDplComponentLoadGetInfo\n");
      *found = nullptr;
    }
    return true;
  }

  // The product-link description, a file that says how to change models, names a component by its
  // id and by its model. Returns whether `feature`, which has this id, really shows this model. If
  // the id is wrong or comes from an older assembly, reports that, because otherwise another model
  // would be changed.
  static bool isDescribed(const ddplComponent* component, const ZemFeature& feature) {
    int type = 0;
    char16_t name[ZEM_MDLNAME_SIZE] = {};
    if (!component->location || ZemAsmcompMdlMdlnameGet(&feature, &type, name) != 0) return true;
    const dtarnDplSource source(component->location);
    const std::string actual = dpgLowered(dtarnNarrow(name)), typeName = dtarnFileTypeName(type);
    const bool isType = source.type == -1 || typeName == dtarnFileTypeName(source.type);
    if (isType && isSameModel(source.modelName(), actual)) return true;
    dpgError(DTARN_ERROR_OTHER_MODEL, 1, "Component %d of [%s] is [%s.%s], not [%s]\n", feature.id,
             dtarnDplNameShown(component->parent->source), actual.c_str(), typeName.c_str(),
             dtarnDplNameShown(component->source));
    dpgErrors.jobFailed = true;  // last, because dpgErrorGetReason ignores later errors
    return false;
  }

  // Returns whether two names mean the same model. For "bolt_m6<bolt>", both "bolt_m6" and "bolt"
  // are accepted.
  static bool isSameModel(const std::string& a, const std::string& b) {
    return a.substr(0, a.find('<')) == b.substr(0, b.find('<')) || a.ends_with("<" + b + ">") ||
           b.ends_with("<" + a + ">");
  }

  static ZemMdl findInParent(const ddplComponent* component) {
    const dtarnVariantUse* parent = useOf(component->parent);
    ZemMdl found = nullptr;
    const char* reason = "there is no such component";
    bool areResumed = true;
    for (int32_t i = 0; areResumed && i < component->idCount; i++) {
      ZemFeature feature = {};
      if (ZemFeatureInit(parent->model, atoi(component->ids[i]), &feature) != 0) continue;
      reason = "the host hasn't loaded its model";
      areResumed = isDescribed(component, feature) && resume(&feature, &found);
    }
    if (areResumed && found) return found;
    dpgError(56058, 1, "Action Load: Failed to get component [%s] id [%s] - parent [%s]: %s\n",
             dtarnDplNameShown(component->source), component->idCount > 0 ? component->ids[0] : "",
             dtarnDplNameShown(component->parent->source), reason);
    return nullptr;
  }

  static bool readNames(dtarnVariantUse* use) {
    char16_t name[ZEM_MDLNAME_SIZE] = {}, generic[ZEM_MDLNAME_SIZE] = {};
    if (ZemMdlTypeGet(use->model, &use->type) != 0 || ZemMdlMdlnameGet(use->model, name) != 0) {
      dpgError(56059, 1, "Failure getting object info\n");
      return false;
    }
    use->displayName = dtarnNarrow(name);
    use->fileName = dtarnUppered(use->displayName + "." + dtarnFileTypeName(use->type));
    ZemMdl family = nullptr;
    if (ZemFaminstanceGenericGet(use->model, 0, &family) == 0 && family && family != use->model) {
      if (ZemMdlMdlnameGet(family, generic) != 0) {
        dpgError(56060, 1, "Failure getting object info\n");
        return false;
      }
      use->displayName += "<" + dtarnNarrow(generic) + ">";
    }
    use->displayName = dpgLowered(use->displayName);
    std::string path;
    if (dtarnObjectGetInfo(use->model, &path, nullptr, nullptr) != 0) return false;
    dpgReplaceText(&use->component->fullPath, path.c_str());
    monitorJob("Loaded component [" + use->displayName + "] (" + use->fileName + ") type " +
               std::to_string(use->type) + " - \"" + path + "\"\n");
    return true;
  }

  ZemMdl retrieve(const ddplComponent* component) const {
    if (!component->source) {
      dpgError(56051, 1, "Action Load: No source file name set on the top-level model\n");
      return nullptr;
    }
    const dtarnDplSource source(component->location);
    if (!source.workspace.empty()) {
      if (!registerWorkspace(source.workspace)) return nullptr;
      return retrieveFrom(source);
    }
    const std::string path = source.path(file_->file);
    const std::string folder(path, 0, path.size() - strlen(dpgFileNameSkipPath(path.c_str())));
    if (!folder.empty() && !plat::IsDirectory(folder.c_str())) {
      dpgError(DTARN_ERROR_MISSING_FILE, 1,
               "%s asks for %s in the folder %s, which doesn't exist\n", file_->file,
               source.fileName().c_str(), folder.c_str());
      return nullptr;
    }
    if (dtarnDirectoryChange(folder.c_str()) != 0) return nullptr;
    ZemMdl model = retrieveFrom(source);
    // The host returns any model of this name that an earlier job has left in its memory.
    const auto isOther = [&] {
      return model && !dtarnModelIsFrom(model, folder) && !plat::ExistingVersion(path).empty();
    };
    if (isOther() && uses_.empty() && !dtarnSessionIsUsers()) {  // else it may be in use
      dtarnModelClose(model, false);
      model = retrieveFrom(source);
    }
    dtarnDirectoryRestore();
    if (isOther()) {
      dpgError(DTARN_ERROR_OTHER_MODEL, 1,
               "The host still holds another %s and can't load that of %s\n",
               source.fileName().c_str(), folder.c_str());
      return nullptr;
    }
    if (!model || dtarnSessionIsUsers()) return model;
    // The model was requested from a folder, but the host may have taken it from an open workspace.
    // That would be an error, so it is checked. It isn't checked if the product itself, the topmost
    // model that is changed, was requested from a workspace.
    const bool wantsFolder = dtarnDplSource(file_->model->location).workspace.empty();
    return !wantsFolder || dtarnWorkspaceCheckModel(model) ? model : nullptr;
  }

  static bool registerWorkspace(const std::string& workspace) {
    char masked[1024];
    dpgPasswordMask(workspace.c_str(), masked, sizeof masked);
    monitorJob(std::string("Using WorkSpace [") + masked + "]\n");
    switch (dtarnWorkspaceRegister(workspace)) {
      case ZEM_TK_NO_ERROR:
        return true;
      case ZEM_TK_E_BUSY:
        dpgError(56053, 1, "Cannot register workspace [%s] - another one already registered\n",
                 masked);
        return false;
      default:
        dpgError(56052, 1, "Bad Input to ZemWorkspaceRegister [%s]\n", masked);
        return false;
    }
  }

  static ZemMdl retrieveFrom(const dtarnDplSource& source) {
    const std::string name = source.modelName();
    const std::u16string wide = dtarnWide(name.c_str());
    const std::string& form = source.form;
    monitorJob("Opening " + name + " " + std::to_string(source.type) + " [" +
               (form.empty() ? "<master_rep>" : form) + "]\n");
    dvconStageReport(DVF_STAGE_LONG, ("Loading " + name).c_str());
    ZemMdl model = nullptr;
    int status = 0;
    const bool isRepresentation = source.type == ZEM_MDL_ASSEMBLY && !form.empty();
    if (isRepresentation && form == "Graphics Rep") {
      status = ZemGraphicsSimprepRetrieve(wide.c_str(), &model);
    } else if (isRepresentation && form == "Geometry Rep") {
      status = ZemGeomSimprepRetrieve(wide.c_str(), &model);
    } else if (isRepresentation) {
      dpgPrint("Retrieving SimpRep %s %s\n", name.c_str(), form.c_str());
      status = ZemAssemblySimprepRetrieve(wide.c_str(), dtarnWide(form.c_str()).c_str(), nullptr,
                                          &model);
    } else {
      status = ZemMdlRetrieve(wide.c_str(), source.type, &model);
    }
    if (status != 0 || !model) {
      dpgError(56054, 1, "Failure to retrieve component %s%s%s\n", name.c_str(),
               isRepresentation ? " simp-rep " : "", isRepresentation ? form.c_str() : "");
      return nullptr;
    }
    if (!isSolid(source.type) && ZemMdlDisplay(model) != 0) {
      dpgError(56055, 1, "Error with ZemMdlDisplay\n");
    }
    dvconProgressComplete();
    return model;
  }

  // ---- Variants: the uses of one model belong together

  static bool addToVariant(Generator* generator, ddplComponent* component) {
    dtarnVariantUse* use = useOf(component);
    auto& variants = generator->variants_;
    const auto isSame = [use](const auto& variant) {
      return variant->uses.front()->fileName == use->fileName;
    };
    auto found = std::find_if(variants.begin(), variants.end(), isSame);
    if (found == variants.end()) {
      found = variants.insert(variants.begin(), std::make_unique<dtarnVariant>());
    }
    use->variant = found->get();
    use->variant->uses.push_back(use);
    return dtarnDplComponentParametersList(use);
  }

  static bool haveEqualParameters(const dtarnVariantUse& a, const dtarnVariantUse& b) {
    const auto isAmongThose = [&b](const ddplParameter* parameter) {
      return std::any_of(b.parameters.begin(), b.parameters.end(), [=](const ddplParameter* other) {
        return ddplParameterCmp(parameter, other) == 0;
      });
    };
    return a.parameters.size() == b.parameters.size() &&
           std::all_of(a.parameters.begin(), a.parameters.end(), isAmongThose);
  }

  // Returns the ids of the components that the description leaves out of an assembly.
  static std::set<int> leftOutOf(const dtarnVariantUse& use) {
    std::set<int> ids;
    for (const ddplComponent* child = use.component->children; child; child = child->next) {
      for (int32_t i = 0; i < child->idCount; i++) {
        if (child->states[i] != DDPL_STATE_NORMAL) ids.insert(atoi(child->ids[i]));
      }
    }
    return ids;
  }

  // Returns whether the description leaves out the component itself, or an assembly that has it.
  // What it says about the component's model then doesn't count.
  static bool isLeftOut(const ddplComponent* component) {
    if (!component->parent) return false;
    const ddplState* states = component->states;
    return isLeftOut(component->parent) ||
           (component->idCount > 0 &&
            std::count(states, states + component->idCount, DDPL_STATE_NORMAL) == 0);
  }

  static bool asksForChanges(const dtarnVariantUse* use) {
    return !isLeftOut(use->component) && (!use->parameters.empty() || !leftOutOf(*use).empty());
  }

  // Returns whether two components give one parameter different values. `parameters` of a use has
  // only values that the model doesn't have yet, so all that the description says is compared.
  static bool contradict(const ddplComponent& a, const ddplComponent& b) {
    for (const ddplParameter* one = a.parameters; one; one = one->next) {
      for (const ddplParameter* other = b.parameters; other; other = other->next) {
        if (strcmp(one->name, other->name) == 0 && ddplParameterCmp(one, other) != 0) return true;
      }
    }
    return false;
  }

  static bool differ(const dtarnVariantUse& a, const dtarnVariantUse& b) {
    const char *nameA = a.component->destination, *nameB = b.component->destination;
    return (nameA && nameB && strcmp(nameA, nameB) != 0) ||
           contradict(*a.component, *b.component) ||
           (asksForChanges(&a) && asksForChanges(&b) &&
            (!haveEqualParameters(a, b) || leftOutOf(a) != leftOutOf(b)));
  }

  // Decides which component stands for a model that several components use: one that asks for
  // changes or, if there is none, one that gives the model a name (its destination). All others
  // become duplicates. Changes and name concern the model, and so all its places. If the
  // description leaves out all components that it lists for the model, nothing is made of them, and
  // the model stays as it is, because the assembly may use it in other places. Returns false after
  // it has reported that two components ask for different things.
  static bool chooseHead(dtarnVariant* variant) {
    std::vector<dtarnVariantUse*>& uses = variant->uses;
    std::reverse(uses.begin(), uses.end());  // the last use takes precedence
    const auto isUsed = [](const dtarnVariantUse* use) { return !isLeftOut(use->component); };
    const auto isNamed = [](const dtarnVariantUse* use) { return use->component->destination; };
    const auto usedEnd = std::stable_partition(uses.begin(), uses.end(), isUsed);
    if (usedEnd == uses.begin()) {
      for (dtarnVariantUse* use : uses) {
        use->isDuplicate = true;
        if (!use->component->actions) continue;
        dpgWarning(1, "[%s] is left out of the product, so no files are made of it\n",
                   use->displayName.c_str());
      }
      return true;
    }
    const auto named = std::find_if(uses.begin(), usedEnd, isNamed);
    const std::string name = named == usedEnd ? "" : (*named)->component->destination;
    const auto asking = std::find_if(uses.begin(), usedEnd, asksForChanges);
    const auto first = asking != usedEnd ? asking : named;
    if (first != usedEnd) std::rotate(uses.begin(), first, first + 1);

    const dtarnVariantUse* head = uses[0];
    for (dtarnVariantUse* use : uses) {
      if (!name.empty() && !use->component->destination && isUsed(use)) {
        use->component->destination = dpgStrdup(name.c_str());
      }
      if (use == head) continue;
      use->isDuplicate = true;
      if (!isUsed(use)) {
        if (use->component->actions) {
          dpgWarning(1, "[%s] is left out in one of its places, so no files are made for that\n",
                     use->displayName.c_str());
        }
        continue;
      }
      head->component->actions |= use->component->actions;
      if (differ(*head, *use)) {
        dpgError(56063, 1, "Component multi-use is not supported in this version - component %s\n",
                 use->displayName.c_str());
        return false;
      }
      if (asksForChanges(head) && !asksForChanges(use)) {
        dpgWarning(1, "[%s] is changed in all its places, not only where the description says so\n",
                   use->displayName.c_str());
      }
    }
    return true;
  }

  // ---- Changes

  bool rename() {
    if (!std::all_of(variants_.begin(), variants_.end(),
                     [](const auto& variant) { return chooseHead(variant.get()); })) {
      return false;
    }
    dtarnNamesInUse names;
    return forEachHead(
        [&](const dtarnVariantUse& use) { return renameVariant(use.variant, &names); });
  }

  bool renameVariant(dtarnVariant* variant, dtarnNamesInUse* names) const {
    constexpr size_t kLongest = ZEM_NAME_SIZE - 1;
    dtarnVariantUse* head = variant->uses.front();
    if (!head->component->destination) return true;
    const std::string name = dtarnDplBaseName(head->component);
    if (dtarnWide(name.c_str()).size() > kLongest) {
      dpgError(56064, 1, "Destination name [%s] too long, (max is %d)\n", name.c_str(),
               static_cast<int>(kLongest));
      return false;
    }
    // The host refuses to rename a model to a name that is in use, even if it is the model's own
    // name. So nothing is done if the model already has this name.
    const std::string fileName = dtarnUppered(name + "." + dtarnFileTypeName(head->type));
    if (fileName == head->fileName) return true;
    monitorStart("Renaming component/drawing [" + head->displayName + "] -> [" + name + "]\n");
    if (dtarnDirectoryChange(folder_.c_str()) != 0) {
      dpgError(56026, 1, "Failed to change to temporary directory [%s]\n", folder_.c_str());
      return false;
    }
    const int status = names->isTaken(fileName, head->model)
                           ? ZEM_TK_E_FOUND
                           : ZemMdlRename(head->model, dtarnWide(name.c_str()).c_str());
    dtarnDirectoryRestore();
    if (status == ZEM_TK_E_FOUND) {
      dpgError(DTARN_ERROR_NAME_TAKEN, 1,
               "[%s] can't get the name [%s] (dst): another model has it\n", head->fileName.c_str(),
               fileName.c_str());
      return false;
    }
    if (status != 0) {
      dpgError(56027, 1, "ZemMdlRename failed renaming [%s] -> [%s] (%d)\n", head->fileName.c_str(),
               name.c_str(), status);
      dpgError(56066, 1, "Failed to rename component [%s] -> [%s]\n", head->displayName.c_str(),
               name.c_str());
      return false;
    }
    names->rename(head->model, fileName);
    for (dtarnVariantUse* use : variant->uses) {
      use->displayName = dpgLowered(name);
      use->fileName = fileName;
    }
    return true;
  }

  // The family tables of the created models will be deleted. Other members of these families can be
  // components that the host hasn't loaded yet. Loads them, since they can't be found without their
  // table. A failure is reported when the component is converted.
  static bool loadOtherMembers() {
    for (const ZemMdl assembly : dtarnSessionModels()) {
      int type = 0;
      if (ZemMdlTypeGet(assembly, &type) != 0 || type != ZEM_MDL_ASSEMBLY) continue;
      for (const ZemFeature& component : dtarnComponentsOf(assembly, false)) {
        ZemMdl member = nullptr;
        if (ZemAsmcompMdlGet(&component, &member) == 0 && member) continue;
        char16_t name[ZEM_MDLNAME_SIZE] = {};
        const bool isMember = ZemAsmcompMdlMdlnameGet(&component, &type, name) == 0 &&
                              std::u16string_view(name).find(u'<') != std::u16string_view::npos;
        if (isMember) ZemMdlnameRetrieve(name, type, &member);
      }
    }
    return true;
  }

  // A family table lists the variants of a model. A created model stands for a single variant, so
  // its table is deleted. Returns false after it has reported an error.
  bool eraseFamilies() {
    return forEachHead([](const dtarnVariantUse& use) {
      if (!isSolid(use.type)) return true;
      ZemMdl generic = nullptr;
      if (ZemFaminstanceGenericGet(use.model, 1, &generic) != 0 || !generic) generic = use.model;
      ZemFamtable table = nullptr;
      if (ZemFamtableInit(generic, &table) != 0) {
        dpgError(56024, 1, "Failed to initialize family table for component [%s]\n",
                 use.displayName.c_str());
        return false;
      }
      const int status = ZemFamtableErase(table);
      if (status == 0 || status == ZEM_TK_E_NOT_FOUND) return true;
      dpgError(56025, 1, "Failed to delete family table for component [%s]\n",
               use.displayName.c_str());
      return false;
    });
  }

  static bool deleteComponents(const dtarnVariantUse& use) {
    if (use.type != ZEM_MDL_ASSEMBLY) return true;
    const std::set<int> leftOut = leftOutOf(use);
    const std::vector<int> ids(leftOut.begin(), leftOut.end());
    const int count = static_cast<int>(ids.size());
    if (count == 0 || ZemFeatureDelete(use.model, ids.data(), count, nullptr, 0) == 0) return true;
    dpgError(56068, 1, "Failed to delete %d sub-components of \"%s\"\n", count,
             use.displayName.c_str());
    return false;
  }

  bool setParameters() {
    return forEachHead([](const dtarnVariantUse& use) {
      monitorStart("Setting paramters for component \"" + use.fileName + "\"\n");
      return dtarnDplComponentParametersSet(use) && dtarnDplDummyParameterRemove(use);
    });
  }

  // ---- Regeneration

  bool regenerate() {
    if (!regenerateModel(*useOf(file_->model))) return false;
    return forEachHead([](const dtarnVariantUse& use) {
      return use.variant->uses.front()->component->kind != DDPL_DRAWING || regenerateModel(use);
    });
  }

  static bool regenerateModel(const dtarnVariantUse& use) {
    dvconStageReport(DVF_STAGE_LONG, "Regenerating Model");
    if (isSolid(use.type)) {
      int status = ZemSolidRegenerate(use.model, 0);
      if (status == ZEM_TK_REGEN_AGAIN) status = ZemSolidRegenerate(use.model, 0);
      if (status != 0) {
        dpgError(56069, 1, "Regeneration failed with result %d\n", status);
        return false;
      }
    } else if (use.type == ZEM_MDL_LAYOUT && ZemLayoutRegenerate(use.model) != 0) {
      dpgError(56070, 1, "Regeneration failed\n");
      return false;
    }
    dvconProgressComplete();
    return true;
  }

  // Each component in the product-link description has a pointer `client` for the converter's own
  // data. Until now it pointed to a dtarnVariantUse, which will be deleted. Sets it to the model
  // that was created for the component, or to null if the component shares the model of another
  // one.
  void release() {
    for (const auto& use : uses_) use->component->client = use->isDuplicate ? nullptr : use->model;
  }

  ddplFile* file_;
  const std::string& folder_;
  const dtarnUsersModels& others_;
  std::vector<std::unique_ptr<dtarnVariantUse>> uses_;
  std::vector<std::unique_ptr<dtarnVariant>> variants_;  // the latest comes first
};

}  // namespace

int dtarnDplGenerate(ddplFile* file, const std::string& folder, const dtarnUsersModels& others) {
  return Generator(file, folder, others).run() ? 0 : -1;
}
