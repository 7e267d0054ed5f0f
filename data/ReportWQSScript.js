const viewerFile = { extension: ".wqs", hint: "opens in the viewer Pallix, where the mouse turns it." };
