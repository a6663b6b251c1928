/*
 * Builds model keys and takes models back to older versions. Both conversions let ndMakeFrom fill
 * a new object, then pair it with the old name; the one to J03 also converts parameters and family
 * table.
 */
#include "neutral/model/models.h"

// ---- Keys

xstring makeModelKey(ND_ModelDescriptor_J03& descriptor, const xstring& name,
                     const xstring& instance) {
  const xstring base = instance.IsNull() ? descriptor.getName() : instance;
  const xstring suffix = name.IsNull() ? descriptor.getType() : name;
  // An empty `name` that isn't null gives the base alone, without dot or generic: BOLT_M8, not
  // BOLT_M8<BOLT>.
  if (suffix.IsEmpty()) return base;
  const xstring generic = instance.IsEmpty() ? xstring() : getModelLibraryName(descriptor);
  std::string key = base.c_str();
  if (!generic.IsEmpty()) key += std::string("<") + generic.c_str() + '>';
  return (key + '.' + suffix.c_str()).c_str();
}

xstring getModelLibraryName(ND_ModelDescriptor_J03& descriptor) {
  const xstring library = descriptor.getLibraryName();
  return library.IsEmpty() ? descriptor.getName() : library;
}

// ---- Other versions

NamedModel_J03 convertNamedModelL03ToJ03(const NamedModel_L03& model) {
  const auto result = ndMakeFrom<ND_Model_J03>(model.model);
  // The null test must come first: it also catches a null model, which the second test would
  // dereference.
  if (result.isNull() || isEndless(model->getFamTable())) return {};
  result->setParameters(convertParamSetK01ToJ03(model->getParameters()));
  result->setFamTable(convertFamilyTableL03ToJ03(model->getFamTable()));
  result->setVerified(true);
  return {result, model.name};
}

NamedModel_L03 convertNamedModelL05ToL03(const NamedModel_L05& model) {
  const auto result = ndMakeFrom<ND_Model_L03>(model.model);
  if (result.isNull()) return {};
  return {result, model.name};
}
