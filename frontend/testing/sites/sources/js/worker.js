// An empty timer that keeps firing every second.
setInterval(() => {}, 1000);
