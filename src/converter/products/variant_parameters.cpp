/*
 * Brings the parameters of a host model in line with a product-link description. Host values are
 * first converted to the description's form, so that ddplParameterCmp can compare both sides;
 * values to be written take the opposite way. dtarnDplComponentParametersList must run first,
 * because it fills `use->parameters`, and dtarnDplComponentParametersSet writes just what it finds
 * there. That list holds plain pointers into the description's tree, which must therefore outlive
 * the use.
 */
#include <algorithm>
#include <cstring>

#include "converter/client/host.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/products/variant.h"
#include "driver/ddpl/tree.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"

namespace {

// Parameters come from ddplParameterCreate, so they must go back through ddplParameterDelete and
// not through plain delete.
struct DeleteParameter {
  void operator()(ddplParameter* parameter) const { ddplParameterDelete(parameter); }
};
using Parameter = std::unique_ptr<ddplParameter, DeleteParameter>;
using Parameters = std::vector<Parameter>;

// Converts a parameter of the host to the form that product-link descriptions use, the files that
// say what to make of each component. Returns null after it has reported that the type is unknown.
Parameter parameterFrom(const std::string& name, const ZemParamvalue& value) {
  Parameter parameter(ddplParameterCreate());
  parameter->name = dpgStrdup(name.c_str());
  switch (value.type) {
    case ZEM_PARAM_DOUBLE:
      parameter->type = DDPL_TYPE_DOUBLE;
      parameter->value.number = value.number;
      break;
    case ZEM_PARAM_STRING:
      parameter->type = DDPL_TYPE_STRING;
      // The narrowed text is a temporary that is gone after this statement, so the parameter needs
      // its own copy.
      parameter->value.string = dpgStrdup(dtarnNarrow(value.line).c_str());
      break;
    case ZEM_PARAM_INTEGER:
    // The description's form has no type for notes, so an id becomes a plain integer here.
    // valueFrom restores the difference from the type of the host's current value.
    case ZEM_PARAM_NOTE_ID:
      parameter->type = DDPL_TYPE_INTEGER;
      parameter->value.integer = value.integer;
      break;
    case ZEM_PARAM_BOOLEAN:
      parameter->type = DDPL_TYPE_BOOLEAN;
      parameter->value.boolean = value.boolean != 0;
      break;
    // A parameter without a value is still listed by name. It therefore counts as existing, and an
    // attempt to give it a value ends in error 56011, because fits accepts no type for it.
    case ZEM_PARAM_VOID:
      break;
    default:
      dpgError(56003, 1, "Unknown value's type [%d] of parameter[%s].\n", value.type, name.c_str());
      return nullptr;
  }
  return parameter;
}

// Converts a parameter of a product-link description, the file that says how to change models, to a
// value of the host. An integer becomes the id of a note if `value` already is such an id. Returns
// false after it has reported that the host has no such type, or takes no text of this length.
bool valueFrom(const ddplParameter& parameter, ZemParamvalue* value) {
  switch (parameter.type) {
    case DDPL_TYPE_BOOLEAN: {
      const int16_t flag = parameter.value.boolean != 0;
      return ZemParamvalueSet(value, &flag, ZEM_PARAM_BOOLEAN) == 0;
    }
    case DDPL_TYPE_DOUBLE:
      return ZemParamvalueSet(value, &parameter.value.number, ZEM_PARAM_DOUBLE) == 0;
    case DDPL_TYPE_INTEGER: {
      // Must be read before the call below fills `value`. dtarnDplParameterValueSet has put the
      // model's current value there, so a note id stays a note id.
      const bool isNote = value->type == ZEM_PARAM_NOTE_ID;
      return ZemParamvalueSet(value, &parameter.value.integer,
                              isNote ? ZEM_PARAM_NOTE_ID : ZEM_PARAM_INTEGER) == 0;
    }
    case DDPL_TYPE_STRING: {
      const std::u16string text = dtarnWide(parameter.value.string);
      // Equal size is refused too, because the terminating zero needs a place. If `line` had 10
      // elements, a text of 9 would pass and one of 10 would be refused. UTF-16 units are counted,
      // so a character outside the basic plane counts as two.
      if (text.size() >= std::size(value->line)) {
        dpgError(56012, 1, "The text for parameter [%s] has %zu characters, but at most %zu fit\n",
                 parameter.name, text.size(), std::size(value->line) - 1);
        dpgErrors.jobFailed = true;  // last, because dpgErrorGetReason ignores later errors
        return false;
      }
      return ZemParamvalueSet(value, text.c_str(), ZEM_PARAM_STRING) == 0;
    }
    default:
      dpgError(56006, 1, "Can not create parameter value object for this type [%d].\n",
               parameter.type);
      return false;
  }
}

// Tells whether a parameter of the model can take a wanted value and keep its own type. Numbers
// aren't converted: a wanted integer 5 doesn't fit a parameter of type double.
bool fits(int hostType, ddplType type) {
  switch (type) {
    case DDPL_TYPE_BOOLEAN:
      return hostType == ZEM_PARAM_BOOLEAN;
    case DDPL_TYPE_DOUBLE:
      return hostType == ZEM_PARAM_DOUBLE;
    case DDPL_TYPE_INTEGER:
      return hostType == ZEM_PARAM_INTEGER || hostType == ZEM_PARAM_NOTE_ID;
    default:
      return type == DDPL_TYPE_STRING && hostType == ZEM_PARAM_STRING;
  }
}

// Callback for ZemParameterVisit, with the Parameters list of listOwn as `data`. Returning 0 goes
// on to the next parameter.
int collect(const ZemParameter* parameter, int, void* data) {
  ZemParamvalue value = {};
  const std::string name = dtarnNarrow(parameter->name);
  if (ZemParameterValueGet(parameter, &value) != 0) {
    return dpgError(56000, 1, "Failed to get value of parameter [%s].\n", name.c_str());
  }
  Parameter own = parameterFrom(name, value);
  if (!own) return -1;
  static_cast<Parameters*>(data)->push_back(std::move(own));
  return 0;
}

// Appends to `list`. After a failure the list can be incomplete, so both callers give up then and
// don't compare with it.
bool listOwn(const dtarnVariantUse& use, Parameters* list) {
  monitorFeature("Lists parameters of [" + use.fileName + "]\n");
  ZemModelitem item = {};
  if (ZemMdlToModelitem(use.model, &item) != 0) {
    dpgError(56004, 1, "Failed to convert ZemMdl to ZemModelitem for [%s] (%p)\n",
             use.fileName.c_str(), static_cast<void*>(use.model));
    return false;
  }
  const int status = ZemParameterVisit(&item, nullptr, collect, list);
  // A model without parameters is no error: the list stays empty, and everything that the
  // description wants counts as lacking.
  if (status == 0 || status == ZEM_TK_E_NOT_FOUND) return true;
  dpgError(56005, 1, "Failed to list parameters of [%s]\n", use.fileName.c_str());
  return false;
}

// In the host, parameters belong to an item. Sets `item` to the item that stands for the whole
// model. Returns false after it has reported an error with the code `errorCode`.
bool ownerOf(const dtarnVariantUse& use, int errorCode, ZemModelitem* item) {
  *item = {use.type, 0, use.model};
  if (ZemMdlIdGet(use.model, &item->id) == 0) return true;
  dpgError(errorCode, 1, "Failed to get ID for component [%s].\n", use.fileName.c_str());
  return false;
}

// Changes the value of a parameter that the model already has. Returns false after it has reported
// an error.
bool dtarnDplParameterValueSet(const dtarnVariantUse& use, const ddplParameter& wanted) {
  const char *name = wanted.name, *component = use.fileName.c_str();
  ZemModelitem item;
  ZemParameter parameter = {};
  ZemParamvalue value = {};
  if (!ownerOf(use, 56007, &item)) return false;
  if (ZemParameterInit(&item, dtarnWide(name).c_str(), &parameter) != 0) {
    dpgError(56008, 1, "Failed to get parameter [%s] of component [%s].\n", name, component);
  } else if (ZemParameterValueGet(&parameter, &value) != 0) {
    // The old value is needed although it will be replaced: fits checks its type, and valueFrom
    // uses it to recognize a note.
    dpgError(56009, 1, "Failed to get value of parameter [%s] of component [%s].\n", name,
             component);
  } else if (!fits(value.type, wanted.type)) {
    dpgError(56011, 1,
             "Value's type of parameter [%s] of component [%s] is different with the one to set "
             "[%d].\n",
             name, component, wanted.type);
  } else if (!valueFrom(wanted, &value)) {
    // valueFrom has already reported the cause; this adds the component, which valueFrom doesn't
    // know.
    dpgError(56012, 1,
             "Failed to create parameter value object for parameter [%s] of component [%s].\n",
             name, component);
  } else if (ZemParameterValueSet(&parameter, &value) != 0) {
    dpgError(56013, 1, "Failed to set value for parameter [%s] of component [%s].\n", name,
             component);
  } else {
    return true;
  }
  return false;
}

// For parameters that the model lacks. There is no existing type to respect, so fits isn't asked
// and the wanted type decides.
bool create(const dtarnVariantUse& use, const ddplParameter& wanted) {
  ZemModelitem item;
  ZemParamvalue value = {};
  if (!ownerOf(use, 56014, &item)) return false;
  if (!valueFrom(wanted, &value)) {
    dpgError(56015, 1,
             "Failed to create parameter value object for parameter [%s] of component [%s].\n",
             wanted.name, use.fileName.c_str());
  } else if (ZemParameterCreate(&item, dtarnWide(wanted.name).c_str(), &value) != 0) {
    dpgError(56016, 1, "Failed to create parameter [%s] for component [%s].\n", wanted.name,
             use.fileName.c_str());
  } else {
    return true;
  }
  return false;
}

}  // namespace

bool dtarnDplComponentParametersList(dtarnVariantUse* use) {
  Parameters own;
  if (!listOwn(*use, &own)) return false;
  for (const ddplParameter* one = use->component->parameters; one; one = one->next) {
    const auto isEqual = [one](const Parameter& other) {
      return ddplParameterCmp(one, other.get()) == 0;
    };
    // A parameter with the right name but another value isn't equal, so it is listed just like a
    // lacking one.
    if (std::none_of(own.begin(), own.end(), isEqual)) {
      // Stores the description's own node, not one from `own`, which is freed on return. Inserting
      // at the front reverses the order: A, B, C in the description are set as C, B, A.
      use->parameters.insert(use->parameters.begin(), one);
    }
  }
  return true;
}

bool dtarnDplComponentParametersSet(const dtarnVariantUse& use) {
  if (use.parameters.empty()) return true;
  Parameters own;
  // Reads the model again, because `use.parameters` doesn't tell whether a parameter is lacking or
  // only has another value.
  if (!listOwn(use, &own)) {
    dpgError(56017, 1, "Failed to get list of parameters for component [%s]\n",
             use.fileName.c_str());
    return false;
  }
  bool areSet = true;
  for (const ddplParameter* wanted : use.parameters) {
    monitorFeature(std::string("Set parameter [") + wanted->name + "] for component [" +
                   use.fileName + "].\n");
    // Only the name counts here, and case matters. If 20 is wanted for a parameter that is 10 in
    // the model, it exists and is changed; without that name in the model, it is created.
    const auto isIt = [wanted](const Parameter& one) { return !strcmp(one->name, wanted->name); };
    const bool exists = std::any_of(own.begin(), own.end(), isIt);
    if (!exists) {
      dpgWarning(1, "%s had no parameter [%s]: a new one was made\n", use.fileName.c_str(),
                 wanted->name);
    }
    // The call must stay to the left of &&, or the first failure would keep the remaining
    // parameters from being set. If the second of three fails, `areSet` goes true, false, false,
    // but the third is still set.
    areSet = (exists ? dtarnDplParameterValueSet(use, *wanted) : create(use, *wanted)) && areSet;
  }
  return areSet;
}

// Generator::setParameters calls this after the wanted parameters are set, so a "param_dummy" that
// the description itself asks for is removed as well.
bool dtarnDplDummyParameterRemove(const dtarnVariantUse& use) {
  ZemModelitem item;
  if (!ownerOf(use, 56021, &item)) return false;
  ZemParameter dummy = {};
  const int status = ZemParameterInit(&item, u"param_dummy", &dummy);
  // Having no such parameter is already the wanted state, so it counts as success; other failures
  // of the lookup don't.
  if (status == ZEM_TK_E_NOT_FOUND) return true;
  if (status != 0) {
    dpgError(56022, 1, "Failed to initialize the dummy parameter for component [%s]\n",
             use.fileName.c_str());
    return false;
  }
  if (ZemParameterDelete(&dummy) == 0) return true;
  dpgError(56023, 1, "Failed to delete the dummy parameter for component [%s]\n",
           use.fileName.c_str());
  return false;
}
