/*
 * Keeps one process-wide count of open files and reports its changes while tracking is on. Calls
 * without a file switch tracking on or off.
 */
#include <atomic>

#include "toolkit/files/names.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/errors.h"

static constinit std::atomic<int32_t> openFiles = -1;  // number of open files; -1: tracking is off

static int32_t switchTracker(bool on) {
  if (on) {
    int32_t off = -1;
    return openFiles.compare_exchange_strong(off, 0) ? 1 : 0;
  }
  const int32_t count = openFiles.exchange(-1);
  if (count < 0) return 0;
  dbg_err_info("_pfa_open_tracker", "stopping with %d files open", count);
  return 1;
}

int32_t _pfa_open_tracker(pfa* file, bool isAdded) {
  if (!file) return switchTracker(isAdded);
  if (openFiles < 0) return 0;
  pfaLongNarrow name;
  if (pfa_get_full_name_long(file, name) != 0) {
    dbg_err_crash(__func__, "bad");
    return 0;
  }
  // Both branches include the file itself: with two others open, adding it and removing it both
  // report 3.
  const int32_t count = isAdded ? ++openFiles : openFiles--;
  dbg_err_info(__func__, isAdded ? "(%d) adding %s" : "(%d) removing %s", count, name);
  return 1;
}
