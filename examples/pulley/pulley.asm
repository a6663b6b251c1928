{
  "units": "mm",
  "parameters": {"LOAD": {"value": 250.0, "unit": "kg", "designated": true}, "DRAWN_BY": "workshop"},
  "components": [
    {"id": 40, "model": "wheel.prt"},
    {"id": 41, "model": "cheek.prt", "at": [0, 0, 7]},
    {"id": 42, "model": "cheek.prt", "at": [0, 0, -7], "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, -1]]},
    {"id": 43, "model": "spindle.prt"},
    {"id": 44, "model": "spacer.prt", "at": [0, 52, 0]},
    {"id": 45, "model": "spacer.prt", "at": [0, -42, 0]},
    {"id": 46, "model": "screw.prt", "instance": "SCREW_30", "at": [0, 52, 11]},
    {"id": 47, "model": "screw.prt", "instance": "SCREW_30", "at": [0, -42, 11]},
    {"id": 48, "model": "screw.prt", "at": [0, 0, 14], "parameters": {"TORQUE": {"value": 4.5, "unit": "N*m"}}},
    {"id": 49, "model": "screw.prt", "at": [0, 0, -14], "axes": [[1, 0, 0], [0, -1, 0], [0, 0, -1]]},
    {"id": 50, "model": "jig.prt", "at": [0, -52, 0]}
  ],
  "datums": [{"id": 60, "name": "ROPE", "csys": true, "at": [28, 0, 0]}],
  "layers": [{"id": 70, "name": "JIGS", "status": "hidden", "items": ["50"]}]
}
