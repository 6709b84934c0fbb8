// A tube that gets wider along a spiral.
[general]
  name = Shell;
  comments = A tube along a spiral: snails, horns and ammonites;
  a1_min = 0; a1_max = 360; a1_steps = 160;
  a2_min = 0; a2_max = 360; a2_steps = 24;

[param] name = turns;  title = Turns;       min = 0.5; max = 8; default = 4;   slider = 1;
[param] name = growth; title = Growth;      min = 1;   max = 6; default = 2;   slider = 1;
[param] name = tube;   title = Tube;        min = 0.1; max = 1; default = 0.6; slider = 1;
[param] name = height; title = Height;      min = 0;   max = 4; default = 1.6; slider = 1;

[preset] name = Snail;    turns = 4; growth = 2;   tube = 0.6;  height = 1.6; pictID = 20010;
[preset] name = Ammonite; turns = 5; growth = 1.7; tube = 0.36; height = 0;   pictID = 20011;
[preset] name = Tower;    turns = 7; growth = 1.4; tube = 0.8;  height = 4;   pictID = 20012;

[formula]
  turn = turns * A1 * pi / 180;              // along the spiral,
  round = A2 * pi / 180;                     // and around the tube
  size = growth ^ (turns * (A1 / 360 - 1));  // 1 at the mouth
  X = size * (1 + tube * cos(round)) * cos(turn);
  Y = size * (1 + tube * cos(round)) * sin(turn);
  Z = size * tube * sin(round) + height * (1 - size);
