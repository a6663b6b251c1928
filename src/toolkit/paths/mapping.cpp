#include "toolkit/paths/mapping.h"

#include <cstring>
#include <new>
#include <utility>

#include "platform/win/error.h"
#include "toolkit/runtime/table.h"

btkStatus btk_mapping_status() {
  return win::GetLastError() == win::ERROR_EMPTY_FILE ? BTK_E_FILE_IS_EMPTY : btk_map_win32_error();
}

namespace {

btkStatus mappingStatus(bool done) { return done ? BTK_E_OK : btk_mapping_status(); }

// Translates a btkMapMode to the access rights of the system. Returns 0 for an unknown mode.
uint32_t viewAccess(int32_t mode) {
  switch (mode) {
    case BTK_MAP_READ:
      return win::MAP_READ;
    case BTK_MAP_WRITE:
      return win::MAP_WRITE;
    case BTK_MAP_BOTH:
      return win::MAP_READ | win::MAP_WRITE;
    case BTK_MAP_COPY:
      return win::MAP_COPY;
    default:
      return 0;
  }
}

}  // namespace

// ---- Shared memory

btkStatus btkSharedMemory::CheckName(const char* name) {
  return !name || strchr(name, '\\') ? BTK_E_INVALID_ARG : BTK_E_OK;
}

btkStatus btkSharedMemory::Close() {
  const win::Handle old = std::exchange(handle_, win::NO_HANDLE);
  return old == win::NO_HANDLE || btk_CloseHandle(old) ? BTK_E_OK : btk_map_win32_error();
}

btkStatus btkSharedMemory::Open(const char* name, int32_t mode, int32_t flags, uint64_t size) {
  if (const btkStatus status = CheckName(name)) return status;
  if (const btkStatus status = Close()) return status;
  if (!viewAccess(mode)) return BTK_E_INVALID_ARG;
  const bool creates = flags & BTK_OPEN_CREATE;
  // Clear the last error first. Creating shared memory that already exists succeeds, but sets an
  // error, by which that is recognised below.
  win::SetLastError(win::ERROR_NONE);
  handle_ = creates ? win::CreateSharedMemory(name, size) : win::OpenSharedMemory(name);
  if (handle_ == win::NO_HANDLE) return btk_map_win32_error();
  if (creates && flags & BTK_OPEN_EXCLUSIVE && win::GetLastError() == win::ERROR_ALREADY_EXISTS) {
    Close();
    return BTK_E_ALREADY_EXISTS;
  }
  return BTK_E_OK;
}

// ---- Mappings

btkStatus btkFileMapping::Close() {
  const win::Handle old = std::exchange(handle_, win::NO_HANDLE);
  access_ = 0;
  const bool isOwned = std::exchange(owned_, true);
  return mappingStatus(old == win::NO_HANDLE || !isOwned || btk_CloseHandle(old));
}

btkStatus btkFileMapping::Create(win::Handle file, int32_t mode) {
  if (file == win::NO_HANDLE) return BTK_E_NOT_INITIALIZED;
  if (const btkStatus status = Close()) return status;
  const uint32_t access = viewAccess(mode);
  if (!access) return BTK_E_INVALID_ARG;
  handle_ = win::CreateFileMapping(file, access);
  if (handle_ == win::NO_HANDLE) return btk_mapping_status();
  access_ = access;
  return BTK_E_OK;
}

btkStatus btkFileMapping::Attach(win::Handle mapping, int32_t mode, bool duplicate) {
  if (mapping == win::NO_HANDLE) return BTK_E_NOT_INITIALIZED;
  // This object already uses the handle `mapping`. Without a duplicate, closing the old handle
  // below would also close the new one.
  if (mapping == handle_ && !duplicate) return BTK_E_INVALID_ARG;
  const win::Handle taken = duplicate ? win::DuplicateHandle(mapping) : mapping;
  if (taken == win::NO_HANDLE) return btk_mapping_status();
  btkStatus status = Close();
  const uint32_t access = viewAccess(mode);
  if (status == BTK_E_OK && !access) status = BTK_E_INVALID_ARG;
  if (status != BTK_E_OK) {
    if (duplicate) btk_CloseHandle(taken);
    return status;
  }
  handle_ = taken;
  access_ = access;
  owned_ = duplicate;
  return BTK_E_OK;
}

// ---- Views

btkStatus btkMappedView::Map(const btkFileMapping& mapping, uint64_t size, uint64_t offset) {
  Unmap();
  const btkStatus status = btk_map_view(mapping, &address_, size, offset);
  if (status == BTK_E_OK) size_ = size;
  return status;
}

btkStatus btkMappedView::Unmap() {
  void* old = std::exchange(address_, nullptr);
  const uint64_t size = std::exchange(size_, 0);
  return old ? btk_unmap_view(old, size) : BTK_E_OK;
}

btkStatus btk_map_view(const btkFileMapping& mapping, void** address, uint64_t size,
                       uint64_t offset) {
  if (!address || size == 0) return BTK_E_INVALID_ARG;
  if (mapping.Handle() == win::NO_HANDLE) return BTK_E_NOT_INITIALIZED;
  *address = win::MapViewOfFile(mapping.Handle(), mapping.ViewAccess(), offset, size);
  return mappingStatus(*address);
}

btkStatus btk_map_view_split(const btkFileMapping& mapping, void** address, uint64_t size,
                             uint32_t low, uint32_t high) {
  return btk_map_view(mapping, address, size, uint64_t{high} << 32 | low);
}

btkStatus btk_unmap_view(void* address, uint64_t size) {
  return !address || size == 0 ? BTK_E_INVALID_ARG : mappingStatus(win::UnmapViewOfFile(address));
}

btkStatus btk_flush_view(void* address, uint64_t size) {
  return !address || size == 0 ? BTK_E_INVALID_ARG
                               : mappingStatus(win::FlushViewOfFile(address, size));
}

// ---- Functions that take pointers to objects

namespace {

template <class T>
btkStatus makeNew(T** object) {
  if (!object) return BTK_E_INVALID_ARG;
  *object = new (std::nothrow) T;
  return *object ? BTK_E_OK : BTK_E_NO_MEMORY;
}

template <class T>
void release(T** object) {
  if (object) delete std::exchange(*object, nullptr);
}

}  // namespace

btkStatus btk_shm_alloc(btkSharedMemory** memory) { return makeNew(memory); }
void btk_shm_free(btkSharedMemory** memory) { release(memory); }
btkStatus btk_shm_close(btkSharedMemory* memory) {
  return memory ? memory->Close() : BTK_E_INVALID_ARG;
}
btkStatus btk_shm_check_name(const char* name) { return btkSharedMemory::CheckName(name); }

btkStatus btk_fmap_alloc(btkFileMapping** mapping) { return makeNew(mapping); }
void btk_fmap_free(btkFileMapping** mapping) { release(mapping); }
btkStatus btk_fmap_close(btkFileMapping* mapping) {
  return mapping ? mapping->Close() : BTK_E_INVALID_ARG;
}

btkStatus btk_fmap_create(btkFileMapping* mapping, const win::Handle* file, int32_t mode) {
  return mapping && file ? mapping->Create(*file, mode) : BTK_E_INVALID_ARG;
}

btkStatus btk_fmap_attach(btkFileMapping* mapping, const win::Handle* source, int32_t mode,
                          int32_t duplicate) {
  return mapping && source ? mapping->Attach(*source, mode, duplicate == 1) : BTK_E_INVALID_ARG;
}

btkStatus btk_fmap_map_view(void** address, btkFileMapping* mapping, uint64_t size,
                            uint64_t offset) {
  return mapping ? btk_map_view(*mapping, address, size, offset) : BTK_E_INVALID_ARG;
}

btkStatus btk_fmap_map_view_split(void** address, btkFileMapping* mapping, uint64_t size,
                                  uint32_t low, uint32_t high) {
  return btk_fmap_map_view(address, mapping, size, uint64_t{high} << 32 | low);
}

btkStatus btk_fmap_unmap_view(void* address, uint64_t size) {
  return btk_unmap_view(address, size);
}
btkStatus btk_fmap_flush_view(void* address, uint64_t size) {
  return btk_flush_view(address, size);
}
