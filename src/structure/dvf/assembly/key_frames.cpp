/*
 * Builds linked lists of key frames and stores such a list, or a light, in a node's details, where
 * setting a different pointer later frees the former one.
 */
#include "structure/dvf/assembly/key_frames.h"

#include <cstring>

#include "foundation/dpg/memory.h"
#include "structure/dvf/assembly/assembly_details.h"

namespace {

// Null clears only the flag and leaves the old numbers in `field`, so readers must check `flags`
// first: 0x3 with a null position becomes 0x2.
void set(dvfKeyFrame* frame, uint32_t flag, float* field, const float* values, int count) {
  frame->flags &= ~flag;
  if (!values) return;
  frame->flags |= flag;
  memcpy(field, values, count * sizeof *field);
}

}  // namespace

dvfKeyFrames* dvfKeyFramesCreate() {
  auto* keyFrames = static_cast<dvfKeyFrames*>(dpgCalloc(1, sizeof(dvfKeyFrames)));
  keyFrames->loop = 1;
  return keyFrames;
}

void dvfKeyFramesDelete(dvfKeyFrames* keyFrames) {
  if (!keyFrames) return;
  while (dvfKeyFrame* frame = keyFrames->first) {
    // Unlinks the frame before it is freed, since `next` can't be read afterwards.
    keyFrames->first = frame->next;
    free(frame);
  }
  free(keyFrames);
}

void dvfKeyFramesAddFrame(dvfKeyFrames* keyFrames, dvfKeyFrame* frame) {
  (keyFrames->last ? keyFrames->last->next : keyFrames->first) = frame;
  keyFrames->last = frame;
  // Cuts off any chain behind `frame`, so frames must be added singly.
  frame->next = nullptr;
}

void dvfKeyFrameSetPosition(dvfKeyFrame* frame, const float position[3]) {
  set(frame, DVF_KEY_FRAME_POSITION, frame->position, position, 3);
}

void dvfKeyFrameSetOrientation(dvfKeyFrame* frame, const float quaternion[4]) {
  set(frame, DVF_KEY_FRAME_ORIENTATION, frame->orientation, quaternion, 4);
}

void dvfKeyFrameSetScale(dvfKeyFrame* frame, const float scale[3]) {
  set(frame, DVF_KEY_FRAME_SCALE, frame->scale, scale, 3);
}

void dvfAssemblySetKeyFrames(dvfAssembly* node, dvfKeyFrames* keyFrames) {
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
  // Setting the same animation again must not free it, or the node would keep a dangling pointer.
  if (details->keyFrames != keyFrames) dvfKeyFramesDelete(details->keyFrames);
  details->keyFrames = keyFrames;
}

void dvfAssemblySetLight(dvfAssembly* node, dvfLight* light) {
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
  if (details->light != light) free(details->light);
  details->light = light;
}
