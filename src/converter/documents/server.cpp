/*
 * Builds the texts that report failed publishing and failed check-ins, and hands them to the job's
 * server and the log. The publishing report fetches the host's error record, turns its code and
 * sources into one line of limited length, and frees the record. A check-in that fails is reported
 * first and then followed by an undo of the check-out, whose own failure is only logged. Both
 * paths send through dtarnServerTell.
 */
#include "converter/documents/server.h"

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/workspace.h"
#include "driver/dvcon/protocol.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/settings.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

constexpr size_t kMessageBytes = 4096;  // sources that don't fit are left out

// The code's position fixes the text: -1 gives texts[0] and -4 gives texts[3], "Check In Failed".
// 0, positive codes and those below -9 give "Unknown Error (code)". A new text needs a new lower
// bound in the test.
std::string errorText(int32_t code) {
  static const char* const texts[] = {
      "ZRLs are Checked Out",        "ZRL Creation Failed",
      "ZRL Component Not Converted", "Check In Failed",
      "Source Checked Out",          "Source Modified in Workspace",
      "Source Modified in Session",  "source Not Found",
      "DUMMY ZRL Created",
  };
  if (code <= -1 && code >= -9) return texts[-code - 1];
  return "Unknown Error (" + std::to_string(code) + ")";
}

std::string describe(const ZemMqxbSource& source, bool isDummy) {
  const std::string name = dtarnNarrow(source.name);
  std::string text = isDummy ? "Component [" + name : "Assembly(" + name + ") [";
  int count = 0;
  // The count stays 0 when there are no components, so the bracket closes at once. With components
  // A and B, an assembly X gives "Assembly(X) [Components = A,  B, ]".
  if (source.components) ZemArraySizeGet(source.components, &count);
  if (count > 0) text += "Components =";
  for (int i = 0; i < count; i++) text += " " + dtarnNarrow(source.components[i]) + ", ";
  return text + "]    ";
}

void undoCheckOut() {
  monitorRoute("Cleaning up the workspace with undocheck out workspace\n");
  ZemServerconflicts conflicts = nullptr;
  const int status = ZemServerMultiobjectsUndocheckout(nullptr, &conflicts);
  if (status == 0) return;
  dpgWarning(1,
             "Undo Checkout Failed while cleaning up Workspace after check-in Failure [err=%d]\n",
             status);
  if (status == ZEM_TK_CHECKOUT_CONFLICT) {
    monitorRoute("Conflict occurred while checking in [" + dtarnConflictDescription(conflicts) +
                 "]\n");
  }
}

}  // namespace

void dtarnServerTell(const std::string& text) {
  dvconServerTell(text);
  // The text is passed as an argument, so that a percent sign in a name isn't read as a format.
  dpgPrint("%s", text.c_str());
}

const char* dtarnContentName(int32_t type) {
  static const char* const names[] = {"NONE", "LUMO", "CATIAV5", "CGR"};
  // An unknown type gives an empty string, not null. The table needs an entry for each value up to
  // DVCON_CONTENT_FOREIGN_GRAPHICS.
  return type >= 0 && type <= DVCON_CONTENT_FOREIGN_GRAPHICS ? names[type] : "";
}

bool dtarnDocumentFail(const std::string& message) {
  dvconErrorFlagSet(true);
  dpgError(56332, 1, "%s", message.c_str());
  return false;
}

bool dtarnDocumentTests(dtarnDocumentTest test) { return dvconAutomatedTestGet() == test; }

int32_t dtarnPublishingErrorReport(const dtarnFile* job) {
  ZemMqxbPublishingErr* error = nullptr;
  if (ZemMqxbPublishingErrGet(&error) != 0 || !error) return 0;
  const bool isDummy = error->code == ZEM_MQXB_DUMMY_CREATED;
  std::string line = (isDummy ? "[" : "Mqxb Publishing Failed with Error [") +
                     errorText(error->code) + "] for following problematic source = ";
  int count = 0;
  if (error->sources) ZemArraySizeGet(error->sources, &count);
  for (int i = 0; i < count; i++) {
    const std::string source = describe(error->sources[i], isDummy);
    // A source that is too long is skipped, but a shorter one after it can still fit: at 4000
    // bytes, one of 100 is dropped and one of 50 is added. The strict comparison leaves room for
    // the newline.
    if (line.size() + source.size() < kMessageBytes) line += source;
  }
  const dregNode* recipe = job->file->recipe->adapter;
  // The recipe can silence real errors, but not the note about a dummy. The code is returned in
  // either case.
  if (isDummy || drcpFileGetInteger(recipe, "printMQXBPublishError", 1) != 0) {
    dtarnServerTell(line + "\n");
  }
  // Copied first, because the record that holds it is freed before the return.
  const int32_t code = error->code;
  ZemMqxbPublishingErrFree(error);
  return code;
}

bool dtarnDocumentCheckIn(const char* conflictText, const char* errorText) {
  ZemServerconflicts conflicts = nullptr;
  // The simulated failure skips the real check-in but takes the same path as a real one, including
  // the undo.
  const int status = dtarnDocumentTests(DTARN_TEST_CHECKIN)
                         ? ZEM_TK_GENERAL_ERROR
                         : ZemServerObjectsCheckin(nullptr, nullptr, &conflicts);
  if (status == 0) return true;
  const bool isConflict = status == ZEM_TK_CHECKOUT_CONFLICT;
  std::string text = isConflict ? conflictText : errorText;
  // Both texts must contain "%s": without it, find returns npos and replace throws. Only the first
  // one is replaced.
  text.replace(text.find("%s"), 2,
               isConflict ? dtarnConflictDescription(conflicts) : std::to_string(status));
  dtarnServerTell(text);
  undoCheckOut();
  return false;
}
