// Opening, closing and positioning of streams. Reading and writing are in transfer.cpp.
#include <algorithm>
#include <limits>
#include <memory>
#include <utility>

#include "platform/plat/lasting.h"
#include "toolkit/editing/text_arrays.h"
#include "toolkit/files/handles/paths.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/messages.h"
#include "toolkit/runtime/table.h"

using win::Handle;

namespace {

constexpr struct Opening {
  int32_t access;
  uint32_t wanted;
  uint32_t creation;
} kOpenings[] = {
    {PFU_READ, win::FILE_READ, win::FILE_OPEN_ALWAYS},
    {PFU_WRITE, win::FILE_WRITE, win::FILE_OPEN_ALWAYS},
    {PFU_READ | PFU_WRITE, win::FILE_READ | win::FILE_WRITE, win::FILE_OPEN_ALWAYS},
    {PFU_WRITE | PFU_EMPTY, win::FILE_WRITE, win::FILE_CREATE_ALWAYS},
    {PFU_READ | PFU_WRITE | PFU_EMPTY, win::FILE_READ | win::FILE_WRITE, win::FILE_CREATE_ALWAYS},
    {PFU_WRITE | PFU_APPEND, win::FILE_WRITE, win::FILE_OPEN_ALWAYS},
    {PFU_READ | PFU_WRITE | PFU_APPEND, win::FILE_READ | win::FILE_WRITE, win::FILE_OPEN_ALWAYS},
    {PFU_ONLY_NEW, 0, win::FILE_CREATE_NEW},
};

bool isTracking;
plat::Lasting<std::vector<PF_File_Ptr*>> openFiles;

}  // namespace

// ---- Opening and closing

int32_t pfu_fopen(char* path, int32_t access, int32_t mode, int32_t bufferSize,
                  PF_File_Ptr** stream) {
  pfuPath name, absolute;
  if (!pfuSystemPath(path, name)) return PFU_TOO_LONG;
  if (mode != PFU_TEXT && mode != PFU_BINARY) {
    return pfuMisuse("pfu_fopen", "Not text or binary file.");
  }
  const Opening* how = std::find_if(std::begin(kOpenings), std::end(kOpenings),
                                    [&](const Opening& row) { return row.access == access; });
  if (how == std::end(kOpenings)) {
    msg_fatal("pfu_fopen", "bad access %d", access);
    return PFU_MISUSE;
  }
  // Get the absolute path before opening the file: if that failed afterwards, an old file might be
  // empty already.
  const int32_t status = pfu_make_abs_path(path, absolute);
  if (status != PFU_SUCCESS) return status;

  const Handle handle =
      btk_CreateFileA(name, how->wanted, win::FILE_ALONE, how->creation, win::ATTRIBUTE_NORMAL);
  if (handle == win::INVALID_HANDLE) return pfu_status_from_errno();
  if (access == PFU_ONLY_NEW) {
    btk_CloseHandle(handle);
    return PFU_SUCCESS;
  }
  pfu_fdopen(handle, PF_NULL_Descriptor, absolute, access, PFU_FILE, mode, bufferSize, stream);
  if (isTracking) pfu_add_to_dbg_list(*stream);
  return access & PFU_APPEND ? pfu_fseek(*stream, 0, win::FROM_END) : PFU_SUCCESS;
}

void pfu_fdopen(Handle handle, win::Socket socket, const char* path, int32_t access, int32_t kind,
                int32_t mode, int32_t bufferSize, PF_File_Ptr** stream) {
  auto made = std::make_unique<PF_File_Ptr>();
  made->kind = kind;
  made->mode = mode;
  made->access = access;
  made->path = path ? path : "";
  made->buffer.resize(std::max(bufferSize, 0));
  if (kind == PFU_INET_Socket) {
    if (handle != PF_NULL_Handle) {
      pfuMisuse("pfu_fdopen", "h_file != PF_NULL_Handle, while type = PFU_INET_Socket");
    }
    made->socket = socket;
  } else {
    if (socket != PF_NULL_Descriptor) {
      pfuMisuse("pfu_fdopen", "h_file != PF_NULL_Descriptor, while type != PFU_INET_Socket");
    }
    made->handle = handle;
  }
  if (stream) *stream = made.release();
}

int32_t pfu_fclose(PF_File_Ptr** stream) {
  if (!*stream) return PFU_NO_CHANGE;
  int32_t status = pfu_fflush(*stream);
  if (isTracking) pfu_remove_from_dbg_list(*stream);
  const std::unique_ptr<PF_File_Ptr> closed(std::exchange(*stream, nullptr));
  if (closed->firstLoss != PFU_SUCCESS) status = closed->firstLoss;
  if (closed->access & PFU_STAYS_OPEN) return status;
  const bool isClosed = closed->kind == PFU_INET_Socket ? btk_closesocket(closed->socket) == 0
                                                        : btk_CloseHandle(closed->handle);
  return isClosed || status != PFU_SUCCESS ? status : pfu_status_from_errno();
}

// ---- Positions

int32_t pfu_fseek(PF_File_Ptr* stream, int32_t offset, int32_t origin) {
  if (!stream) return pfu_report_null_file("pfu_fseek");
  if (stream->kind != PFU_FILE) return pfuMisuse("pfu_fseek", "attempt to seek on pipe");
  const int32_t status = pfu_fflush(stream);
  if (status != PFU_SUCCESS) return status;
  return pfuResult(win::SetFilePointerEx(stream->handle, offset, nullptr, origin));
}

int32_t pfu_ftell(PF_File_Ptr* stream) {
  if (!stream) {
    pfu_report_null_file("pfu_ftell");
    return -1;
  }
  if (stream->kind == PFU_PIPE) {
    pfuMisuse("pfu_ftell", "attempt to call on pipe.");
    return -1;
  }
  int64_t position;
  if (!win::SetFilePointerEx(stream->handle, 0, &position, win::FROM_HERE)) return -1;
  if (stream->state == pfuState::Reading) position -= stream->count;
  if (stream->state == pfuState::Writing) position += stream->count - stream->position;
  return position <= std::numeric_limits<int32_t>::max() ? static_cast<int32_t>(position) : -1;
}

int32_t pfu_ftruncate(PF_File_Ptr* stream, int32_t length) {
  if (!stream) return pfu_report_null_file("pfu_ftruncate");
  if (stream->kind == PFU_INET_Socket) {
    return pfuMisuse("pfu_ftruncate", "file must be text or binary");
  }
  if (!(stream->access & PFU_WRITE)) {
    return pfuMisuse("pfu_ftruncate", "file must be open for write");
  }
  return pfuResult(win::SetFilePointerEx(stream->handle, length, nullptr, win::FROM_START) &&
                   win::SetEndOfFile(stream->handle));
}

void pfu_get_path(const PF_File_Ptr* stream, pfuPath& path) {
  *path = 0;
  if (!stream || stream->kind != PFU_FILE) {
    pfuMisuse("pfu_get_path", "Not a disk file.");
  } else {
    WSTRCOPY_X(path, stream->path.c_str());
  }
}

// ---- Files that are open

void pfu_set_dbg_list(int32_t on) {
  isTracking = on;
  if (!on) std::exchange(*openFiles, {});
}

char** pfu_get_dbg_list() {
  char** names = static_cast<char**>(xar_alloc(0, sizeof(char*), 4));
  for (const PF_File_Ptr* stream : *openFiles) str_xar_insert(&names, -1, stream->path.c_str());
  return names;
}

void pfu_add_to_dbg_list(PF_File_Ptr* stream) { openFiles->push_back(stream); }

void pfu_remove_from_dbg_list(PF_File_Ptr* stream) {
  const auto found = std::find(openFiles->begin(), openFiles->end(), stream);
  if (found != openFiles->end()) {
    openFiles->erase(found);
  } else {
    pfuMisuse("pfu_remove_from_dbg_list", "open file is not in dbg. list.");
  }
}
