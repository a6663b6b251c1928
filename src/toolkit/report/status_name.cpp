#include "toolkit/report/status_name.h"

#include <iterator>

namespace {

// The names of the status codes 0, -1, -2 and so on, in this order.
constexpr const char* kGeneral[] = {
    "ZEM_TK_NO_ERROR",        "ZEM_TK_GENERAL_ERROR", "ZEM_TK_BAD_INPUTS",
    "ZEM_TK_USER_ABORT",      "ZEM_TK_E_NOT_FOUND",   "ZEM_TK_E_FOUND",
    "ZEM_TK_LINE_TOO_LONG",   "ZEM_TK_CONTINUE",      "ZEM_TK_BAD_CONTEXT",
    "ZEM_TK_NOT_IMPLEMENTED", "ZEM_TK_OUT_OF_MEMORY", "ZEM_TK_COMM_ERROR",
    "ZEM_TK_NO_CHANGE",       "ZEM_TK_SUPP_PARENTS",  "ZEM_TK_PICK_ABOVE",
    "ZEM_TK_INVALID_DIR",     "ZEM_TK_INVALID_FILE",  "ZEM_TK_CANT_WRITE",
    "ZEM_TK_INVALID_TYPE",    "ZEM_TK_INVALID_PTR",   "ZEM_TK_UNAV_SEC",
    "ZEM_TK_INVALID_MATRIX",  "ZEM_TK_INVALID_NAME",  "ZEM_TK_NOT_EXIST",
    "ZEM_TK_CANT_OPEN",       "ZEM_TK_ABORT",         "ZEM_TK_NOT_VALID",
    "ZEM_TK_INVALID_ITEM",    "ZEM_TK_MSG_NOT_FOUND", "ZEM_TK_MSG_NO_TRANS",
    "ZEM_TK_MSG_FMT_ERROR",   "ZEM_TK_MSG_USER_QUIT", "ZEM_TK_MSG_TOO_LONG",
    "ZEM_TK_CANT_ACCESS",     "ZEM_TK_OBSOLETE_FUNC", "ZEM_TK_NO_COORD_SYSTEM",
    "ZEM_TK_E_AMBIGUOUS",     "ZEM_TK_E_DEADLOCK",    "ZEM_TK_E_BUSY",
    "ZEM_TK_E_IN_USE"};
constexpr const char* kFurther[] = {"ZEM_TK_BSPL_UNSUITABLE_DEGREE",
                                    "ZEM_TK_BSPL_NON_STD_END_KNOTS",
                                    "ZEM_TK_BSPL_MULTI_INNER_KNOTS",
                                    "ZEM_TK_BAD_SRF_CRV",
                                    "ZEM_TK_EMPTY",
                                    "ZEM_TK_BAD_DIM_ATTACH",
                                    "ZEM_TK_NOT_DISPLAYED",
                                    "ZEM_TK_CANT_MODIFY",
                                    "ZEM_TK_CHECKOUT_CONFLICT",
                                    "ZEM_TK_CRE_VIEW_BAD_SHEET",
                                    "ZEM_TK_CRE_VIEW_BAD_MODEL",
                                    "ZEM_TK_CRE_VIEW_BAD_PARENT",
                                    "ZEM_TK_CRE_VIEW_BAD_TYPE",
                                    "ZEM_TK_CRE_VIEW_BAD_EXPLODE",
                                    "ZEM_TK_UNATTACHED_FEATS",
                                    "ZEM_TK_REGEN_AGAIN",
                                    "ZEM_TK_DWGCREATE_ERRORS",
                                    "ZEM_TK_UNSUPPORTED",
                                    "ZEM_TK_NO_PERMISSION",
                                    "ZEM_TK_AUTHENTICATION_FAILURE",
                                    "ZEM_TK_OUTDATED",
                                    "ZEM_TK_INCOMPLETE",
                                    "ZEM_TK_CHECK_OMITTED",
                                    "ZEM_TK_MAX_LIMIT_REACHED",
                                    "ZEM_TK_OUT_OF_RANGE",
                                    "ZEM_TK_CHECK_LAST_ERROR"};
constexpr const char* kStartUp[] = {"ZEM_TK_APP_XS_CALLBACKS", "ZEM_TK_APP_STARTUP_FAIL",
                                    "ZEM_TK_APP_INIT_FAIL",    "ZEM_TK_APP_VERSION_MISMATCH",
                                    "ZEM_TK_APP_COMM_FAILURE", "ZEM_TK_APP_NEW_VERSION"};

struct Run {
  int32_t first;
  const char* const* names;
  int32_t count;
};
constexpr Run kRuns[] = {
    {0, kGeneral, std::size(kGeneral)},
    {-41, kFurther, std::size(kFurther)},
    {-93, kStartUp, std::size(kStartUp)},
};

}  // namespace

const char* tk_status_name(int32_t status) {
  for (const Run& run : kRuns) {
    if (status <= run.first && status > run.first - run.count) return run.names[run.first - status];
  }
  return "";
}
