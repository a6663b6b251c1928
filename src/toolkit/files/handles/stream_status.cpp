/*
 * Turns failures of the system into pfuStatus numbers, and those numbers into English texts. A
 * caller that sees a system call fail asks for the status while errno still holds the reason.
 * Wrong use of a stream takes another path: it is reported as a message first, and then returned
 * as PFU_MISUSE.
 */
#include <cerrno>

#include "toolkit/files/handles/stream_record.h"
#include "toolkit/report/messages.h"
#include "toolkit/streams/io_status.h"

namespace {

constexpr struct {
  int system;
  pfuStatus status;
} kErrors[] = {
    {EPERM, PFU_NOT_OWNER},    {ENOENT, PFU_NOT_FOUND},      {EINTR, PFU_INTERRUPTED},
    {EIO, PFU_IO_ERROR},       {EBADF, PFU_BAD_DESCRIPTOR},  {EAGAIN, PFU_LOCKED},
    {ENOMEM, PFU_NO_MEMORY},   {EACCES, PFU_ACCESS_DENIED},  {EFAULT, PFU_BAD_POINTER},
    {EBUSY, PFU_BUSY},         {EEXIST, PFU_EXISTS},         {EXDEV, PFU_OTHER_DISK},
    {ENOTDIR, PFU_NOT_FOUND},  {EISDIR, PFU_IS_FOLDER},      {EINVAL, PFU_BAD_ARGUMENT},
    {ENFILE, PFU_SYSTEM_FULL}, {EMFILE, PFU_TOO_MANY_OPEN},  {EFBIG, PFU_TOO_LARGE},
    {ENOSPC, PFU_DISK_FULL},   {ESPIPE, PFU_IS_PIPE},        {EROFS, PFU_READ_ONLY_DISK},
    {EDEADLK, PFU_DEADLOCK},   {ENAMETOOLONG, PFU_TOO_LONG}, {ENOLCK, PFU_NO_LOCK},
    {ELOOP, PFU_LINK_LOOP},    {ETXTBSY, PFU_TEXT_BUSY},
};

}  // namespace

// Returns a description of a pfuStatus. The statuses up to PFU_BUSY have the same numbers as
// btkIOStatus, so they have the same descriptions.
const char* pfu_status_to_msg(int32_t status) {
  switch (status) {
    case PFU_LINK_LOOP:
      return "Symbolic Link Loop";
    case PFU_OTHER_DISK:
      return "Different File Systems";
    case PFU_BROKEN_TABLE:
      return "Table Integrity is Broken";
    case PFU_EXPLODED:
      return "Trans-Bomb Exploded";
  }
  if (status >= 0 && status <= PFU_BUSY) return btk_io_status_text(btkIOStatus{status});
  msg_fatal("pfu_status_to_msg", "%s", "");
  return "UNDEFINED STATUS";
}

// Takes the first row that matches, so ENOENT and ENOTDIR both become PFU_NOT_FOUND. A value
// without a row, such as 0, becomes PFU_MISUSE. Call this before anything that may change errno.
int32_t pfu_status_from_errno() {
  for (const auto& row : kErrors) {
    if (row.system == errno) return row.status;
  }
  return PFU_MISUSE;
}

int32_t pfuMisuse(const char* routine, const char* text) {
  // The text is passed as an argument, so a percent sign in it isn't taken for a conversion.
  msg_fatal(routine, "%s", text);
  return PFU_MISUSE;
}

int32_t pfu_report_null_file(const char* routine) { return pfuMisuse(routine, "NULL PF_File_Ptr"); }
