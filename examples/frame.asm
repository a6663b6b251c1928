{
  "units": "mm",
  "components": [
    {"id": 40, "model": "plate.prt"},
    {"id": 41, "model": "post.prt", "at": [-50, 0, 8]},
    {"id": 42, "model": "post.prt", "at": [50, 0, 8], "colour": [0.2, 0.6, 0.3]},
    {"id": 43, "model": "gusset.prt", "at": [-45, -2, 8]},
    {"id": 44, "model": "gusset.prt", "at": [45, 2, 8], "axes": [[-1, 0, 0], [0, -1, 0], [0, 0, 1]]},
    {"id": 45, "model": "gusset.prt", "at": [-48, 5, 8], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]},
    {"id": 46, "model": "gusset.prt", "at": [52, -5, 8], "axes": [[0, -1, 0], [1, 0, 0], [0, 0, 1]]},
    {"id": 47, "model": "foot.asm", "at": [-40, -25, -6]},
    {"id": 48, "model": "foot.asm", "at": [40, 25, -6], "axes": [[-1, 0, 0], [0, -1, 0], [0, 0, 1]]}
  ]
}
