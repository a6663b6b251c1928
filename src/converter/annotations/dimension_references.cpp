/*
 * Resolves a reference in the text of a dimension, first as the symbol of another dimension in the
 * job's model and then as a parameter. Symbols are compared with the model's annotation records,
 * which keep them once the host has told them. For a parameter, the text is parsed into a name and
 * optional numbers, these select the owning model or feature, and the host's value is turned into
 * text according to its type.
 */
#include "converter/annotations/dimension_references.h"

#include <algorithm>
#include <charconv>
#include <string_view>

#include "converter/annotations/dimension_value.h"
#include "converter/annotations/note_text.h"
#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/parameters.h"
#include "foundation/dpg/error.h"
#include "platform/plat/ascii.h"
#include "platform/plat/letters.h"

namespace {

// Returns the length of the name with which a text begins. Of ASCII, a name has letters, digits,
// '-' and '_'; all other characters can be part of one.
size_t nameLength(std::string_view text) {
  // In UTF-8 all bytes of a character beyond ASCII have the high bit set, so "HÖHE[.2]" begins
  // with a name of five bytes.
  const auto isInName = [](char c) {
    return plat::IsLetter(c) || plat::IsDigit(c) || c == '-' || c == '_' || (c & 0x80) != 0;
  };
  return static_cast<size_t>(std::find_if_not(text.begin(), text.end(), isInName) - text.begin());
}

// ---- Dimensions

bool hasSymbol(dtarnAnnotationRecord* record, const std::string& name) {
  // An empty text stands for a failed query and no value for one not yet made, so the host is
  // asked at most once for each record.
  if (!record->symbol) {
    char16_t symbol[ZEM_NAME_SIZE] = {};
    const bool isKnown = ZemDimensionSymbolGet(&record->item, symbol) == 0;
    record->symbol = isKnown ? dtarnNarrow(symbol) : "";
  }
  return plat::IsSameInAnyCase(*record->symbol, name);
}

bool dtarnFileGetRefDimValue(dtarnFile* job, const std::string& name, std::string* text) {
  // LEN[.2] has a name of 3 characters but is 7 long, so it can't be a symbol and is left to the
  // search for parameters.
  if (nameLength(name) != name.size()) {
    monitorDimension("Not Referenced dimension: %s\n", name.c_str());
    return false;
  }
  monitorDimension("Referenced dimension text: %s\n", name.c_str());
  for (dtarnAnnotationRecord* r = job->model->annotationRecords.newest; r; r = r->next) {
    if (!r->found || !hasSymbol(r, name)) continue;
    // The newest record that matches decides: if its text can't be had, older ones aren't tried.
    if (!dtarnDimensionGetText(job, &r->item, text)) return false;
    monitorDimension("Referenced dimension: symbol = %s; value = %s;\n", name.c_str(),
                     text->c_str());
    return true;
  }
  return false;
}

// ---- Parameters

struct ParameterReference {
  std::string name, suppressedModel;
  // -1 means that the text doesn't give the number.
  int modelId = -1, featureId = -1, decimals = -1;
};

// Reads the text of a reference. Returns false after a warning when a part of it has no meaning.
bool dtarnDimensionParseParamRef(const std::string& reference, ParameterReference* result) {
  // Each step cuts what it has read from the front of `rest`. LEN:FID_5[.2] gives the name LEN,
  // the feature 5 and 2 decimals, and leaves nothing, which ends the loop.
  std::string_view rest = reference;
  const auto skip = [&rest](std::string_view start) {
    const bool isThere = rest.starts_with(start);
    if (isThere) rest.remove_prefix(start.size());
    return isThere;
  };
  const auto takeName = [&rest] {
    const std::string name(rest.substr(0, nameLength(rest)));
    rest.remove_prefix(name.size());
    return name;
  };
  const auto takeNumber = [&rest](int* number) {
    // Without digits, from_chars leaves the number as it was and returns the start, so nothing is
    // cut.
    const char* end = std::from_chars(rest.data(), rest.data() + rest.size(), *number).ptr;
    rest.remove_prefix(static_cast<size_t>(end - rest.data()));
  };
  monitorDimension("Referenced parameter text: %s\n", reference.c_str());
  result->name = takeName();
  while (!rest.empty()) {
    if (skip(":SUPP_")) {
      result->suppressedModel = takeName();
    } else if (skip(":FID_")) {
      takeNumber(&result->featureId);
    } else if (skip("[.")) {
      takeNumber(&result->decimals);
      skip("]");
    } else if (rest.size() > 1 && rest[0] == ':' && plat::IsDigit(rest[1])) {
      skip(":");
      takeNumber(&result->modelId);
    } else {
      dpgWarning(1, "Unexpected dimension parameter text \"%s\" (%s)\n", std::string(rest).c_str(),
                 reference.c_str());
      return false;
    }
  }
  return true;
}

// Finds the model or the feature that has the parameter to which a text refers. Returns false after
// it has reported an error.
bool findOwner(const dtarnFile* job, const ParameterReference& reference, ZemModelitem* owner) {
  ZemMdl model = job->model->model;
  // A model's number has precedence over the name of a suppressed model; with neither, the owner
  // is in the job's own model.
  if (reference.modelId > 0) {
    if (ZemPostfixIdToSolid(reference.modelId, &model) != 0) {
      dpgError(56148, 1, "ZemPostfixIdToSolid failed in dtarnFileGetRefParamValue\n");
      return false;
    }
  } else if (!reference.suppressedModel.empty()) {
    dpgWarning(1, "Unsupport for referencing parameter of a suppresed model [%s]\n",
               reference.suppressedModel.c_str());
    return false;
  }
  // The item is put together without a query, so an id that the model doesn't have isn't noticed
  // here.
  if (reference.featureId >= 0) {
    *owner = {ZEM_ITEM_FEATURE, reference.featureId, model};
  } else if (ZemMdlToModelitem(model, owner) != 0) {
    dpgError(56149, 1, "ZemMdlToModelitem failed in dtarnFileGetRefParamValue\n");
    return false;
  }
  return true;
}

std::string textOf(const ZemParamvalue& value, int decimals) {
  constexpr int kFreeDecimals = 6;
  std::string text;
  switch (value.type) {
    case ZEM_PARAM_DOUBLE:
      // 12.346 with 2 decimals gives 12.35; without a given number, up to six are kept, and 12.5
      // stays 12.5.
      return dtarnNumberText(value.number, decimals < 0 ? kFreeDecimals : decimals, decimals >= 0);
    case ZEM_PARAM_BOOLEAN:
      return value.boolean == 1 ? "TRUE" : "FALSE";
    case ZEM_PARAM_STRING:
      // The result becomes part of a drawn text, in which a percent sign is doubled: 5% gives 5%%.
      return dtarnNoteTextConvertSymbols(dtarnTextNarrow(value.line));
    default:
      dtarnParamvalueToString(&value, &text);
      return text;
  }
}

bool dtarnFileGetRefParamValue(const dtarnFile* job, const std::string& text, std::string* value) {
  ParameterReference reference;
  if (!dtarnDimensionParseParamRef(text, &reference)) return false;
  const char* name = reference.name.c_str();
  monitorDimension("Referenced parameter: name %s modelId %d modelName %s featId %d decimals %d\n",
                   name, reference.modelId, reference.suppressedModel.c_str(), reference.featureId,
                   reference.decimals);
  ZemModelitem owner = {};
  ZemParameter parameter = {};
  ZemParamvalue record = {};
  if (!findOwner(job, reference, &owner)) return false;
  if (ZemParameterInit(&owner, dtarnWide(name).c_str(), &parameter) != 0) {
    dpgWarning(3, "Failed to initialize parameter [%s] - not a parameter.\n", name);
    return false;
  }
  if (ZemParameterValueGet(&parameter, &record) != 0) {
    dpgError(56151, 1, "Failed to get value of parameter [%s]\n", name);
    return false;
  }
  if (!ZemParamvalueTypeIsValid(record.type)) {
    dpgError(56153, 1, "Unknown value's type of parameter [%s].\n", name);
    return false;
  }
  *value = textOf(record, reference.decimals);
  monitorDimension("Referenced parameter: name = %s; value = %s;\n", name, value->c_str());
  return true;
}

}  // namespace

// A dimension hides a parameter of the same name, unless its text can't be had.
bool dtarnFileGetReferencedValue(dtarnFile* job, const std::string& reference, std::string* text) {
  return dtarnFileGetRefDimValue(job, reference, text) ||
         dtarnFileGetRefParamValue(job, reference, text);
}
