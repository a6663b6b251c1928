// Key-frame animation and light of a node. Of all output files, only scenes (.vdi) contain them.
#pragma once

#include <cstdint>

struct dvfAssembly;

enum dvfKeyFrameFlag : uint32_t {
  DVF_KEY_FRAME_POSITION = 0x1,
  DVF_KEY_FRAME_ORIENTATION = 0x2,
  DVF_KEY_FRAME_SCALE = 0x4,
};

struct dvfKeyFrame {
  float time;      // frames with a negative time aren't written
  uint32_t flags;  // DVF_KEY_FRAME_...: which of position, orientation and scale are set
  float position[3];
  float orientation[4];  // quaternion
  float scale[3];
  dvfKeyFrame* next;
};

struct dvfKeyFrames {
  float totalTime;
  int32_t loop;  // initially 1
  int32_t relative;
  int32_t interpolation;  // 1: smooth curve through the positions
  int32_t initiallyOff;
  dvfKeyFrame* first;
  dvfKeyFrame* last;
};

enum dvfLightType : int32_t {
  DVF_LIGHT_AMBIENT = 0,
  DVF_LIGHT_DIRECTIONAL = 1,
  DVF_LIGHT_POINT = 2,
  DVF_LIGHT_SPOT = 3,
};

struct dvfLight {
  int32_t type;
  int32_t off;
  float coneAngles[2];
  float colour[3];
};

dvfKeyFrames* dvfKeyFramesCreate();
void dvfKeyFramesDelete(dvfKeyFrames* keyFrames);  // frees the frames too
// Appends a key frame to the animation, which then owns it. The frame must have been allocated with
// dpgCalloc, since free() releases it.
void dvfKeyFramesAddFrame(dvfKeyFrames* keyFrames, dvfKeyFrame* frame);

// These functions copy the given values to the key frame and set the flag which says that they are
// valid. Null clears the flag.
void dvfKeyFrameSetPosition(dvfKeyFrame* frame, const float position[3]);
void dvfKeyFrameSetOrientation(dvfKeyFrame* frame, const float quaternion[4]);
void dvfKeyFrameSetScale(dvfKeyFrame* frame, const float scale[3]);

// These functions set the node's animation or light, which the node then owns. The former one is
// freed.
void dvfAssemblySetKeyFrames(dvfAssembly* node, dvfKeyFrames* keyFrames);
void dvfAssemblySetLight(dvfAssembly* node, dvfLight* light);  // allocated with dpgCalloc
