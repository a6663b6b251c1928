// Files mapped into memory, and memory that programs share by name. Only programs outside the
// repository use this header.
//
//   btkFileMapping mapping;
//   btkMappedView view;
//   if (mapping.Create(file, BTK_MAP_READ) == BTK_E_OK && view.Map(mapping, size, 0) == BTK_E_OK)
//     use(view.Address());
//
// Results are those of core/status.h; BTK_E_FILE_IS_EMPTY means that the file can't be mapped. A
// view remains valid after its mapping is closed. Shared memory exists until the last program has
// closed it.
#pragma once

#include <cstdint>

#include "platform/win/mapping.h"
#include "toolkit/core/status.h"
#include "toolkit/paths/file_handle.h"

enum btkMapMode : int32_t {
  BTK_MAP_READ = 1,
  BTK_MAP_WRITE = 2,
  BTK_MAP_BOTH = 3,
  BTK_MAP_COPY = 4,  // changes aren't written to the file
};

// Returns the status for the system's last error. Call it after mapping a file has failed.
btkStatus btk_mapping_status();

class btkSharedMemory {
 public:
  btkSharedMemory() = default;
  ~btkSharedMemory() { Close(); }
  btkSharedMemory(const btkSharedMemory&) = delete;
  btkSharedMemory& operator=(const btkSharedMemory&) = delete;

  // Opens memory that programs share by its name. `mode` is a btkMapMode. With the flag
  // BTK_OPEN_CREATE, memory of `size` bytes is created, or existing memory is opened whatever its
  // size. If BTK_OPEN_EXCLUSIVE is added, existing memory is an error: BTK_E_ALREADY_EXISTS.
  btkStatus Open(const char* name, int32_t mode, int32_t flags, uint64_t size);
  btkStatus Close();
  static btkStatus CheckName(const char* name);  // fails for a name with a backslash
  win::Handle Handle() const { return handle_; }

 private:
  win::Handle handle_ = win::NO_HANDLE;
};

class btkFileMapping {
 public:
  btkFileMapping() = default;
  ~btkFileMapping() { Close(); }
  btkFileMapping(const btkFileMapping&) = delete;
  btkFileMapping& operator=(const btkFileMapping&) = delete;

  btkStatus Create(const btkFileHandle& file, int32_t mode) { return Create(file.Handle(), mode); }
  btkStatus Create(win::Handle file, int32_t mode);
  // Makes this object use the mapping of `source`. With `duplicate`, this object gets a handle of
  // its own. Otherwise both use the same handle, which `source` closes. `mode` is a btkMapMode.
  btkStatus Attach(const btkSharedMemory& source, int32_t mode, bool duplicate) {
    return Attach(source.Handle(), mode, duplicate);
  }
  btkStatus Attach(const btkFileMapping& source, int32_t mode, bool duplicate) {
    return Attach(source.Handle(), mode, duplicate);
  }
  btkStatus Attach(win::Handle mapping, int32_t mode, bool duplicate);
  btkStatus Close();

  win::Handle Handle() const { return handle_; }
  uint32_t ViewAccess() const { return access_; }  // win::MappingAccess

 private:
  win::Handle handle_ = win::NO_HANDLE;
  uint32_t access_ = 0;
  bool owned_ = true;
};

// A part of a mapped file that can be read and written like memory. `offset` in the file has to be
// a multiple of 4,096, and the part has to lie within the mapping.
class btkMappedView {
 public:
  btkMappedView() = default;
  ~btkMappedView() { Unmap(); }
  btkMappedView(const btkMappedView&) = delete;
  btkMappedView& operator=(const btkMappedView&) = delete;

  btkStatus Map(const btkFileMapping& mapping, uint64_t size, uint64_t offset);
  btkStatus Map(const btkFileMapping& mapping, uint64_t size, uint32_t low, uint32_t high) {
    return Map(mapping, size, uint64_t{high} << 32 | low);
  }
  btkStatus Unmap();
  void* Address() const { return address_; }
  uint64_t Size() const { return size_; }

 private:
  void* address_ = nullptr;
  uint64_t size_ = 0;
};

btkStatus btk_map_view(const btkFileMapping& mapping, void** address, uint64_t size,
                       uint64_t offset);
btkStatus btk_map_view_split(const btkFileMapping& mapping, void** address, uint64_t size,
                             uint32_t low, uint32_t high);
btkStatus btk_unmap_view(void* address, uint64_t size);
btkStatus btk_flush_view(void* address, uint64_t size);

// ---- Functions that take pointers to objects. They return BTK_E_INVALID_ARG for a null pointer

btkStatus btk_shm_alloc(btkSharedMemory** memory);
void btk_shm_free(btkSharedMemory** memory);
btkStatus btk_shm_close(btkSharedMemory* memory);
btkStatus btk_shm_check_name(const char* name);

btkStatus btk_fmap_alloc(btkFileMapping** mapping);
void btk_fmap_free(btkFileMapping** mapping);
btkStatus btk_fmap_close(btkFileMapping* mapping);
btkStatus btk_fmap_create(btkFileMapping* mapping, const win::Handle* file, int32_t mode);
btkStatus btk_fmap_attach(btkFileMapping* mapping, const win::Handle* source, int32_t mode,
                          int32_t duplicate);  // `duplicate` 1: uses a duplicate of the handle
btkStatus btk_fmap_map_view(void** address, btkFileMapping* mapping, uint64_t size,
                            uint64_t offset);
btkStatus btk_fmap_map_view_split(void** address, btkFileMapping* mapping, uint64_t size,
                                  uint32_t low, uint32_t high);
btkStatus btk_fmap_unmap_view(void* address, uint64_t size);
btkStatus btk_fmap_flush_view(void* address, uint64_t size);
